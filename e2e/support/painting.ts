/**
 * Landscapes out of noise. A layer answers the colour of each point, given what lies under it; lengths
 * are parts of the picture's height.
 */
export type Layer = (x: number, y: number, under: Color) => Color;
type Color = readonly [red: number, green: number, blue: number];

const BLACK: Color = [0, 0, 0];
const WHITE: Color = [255, 255, 255];

/** The picture's pixels, three bytes each, row by row. */
export function paint(layers: readonly Layer[], columns: number, rows: number): Uint8ClampedArray {
  const pixels = new Uint8ClampedArray(columns * rows * 3);
  for (let column = 0; column < columns; column++) {
    for (let row = 0; row < rows; row++) {
      pixels.set(colorAt(layers, column / rows, row / rows), (row * columns + column) * 3);
    }
  }
  return pixels;
}

function colorAt(layers: readonly Layer[], x: number, y: number): Color {
  return layers.reduce((under, layer) => layer(x, y, under), BLACK);
}

export function sky(top: string, middle: string, low: string): Layer {
  const [high, half, horizon] = [rgb(top), rgb(middle), rgb(low)];
  return (_, y) => (y < 0.3 ? mix(high, half, y / 0.3) : mix(half, horizon, (y - 0.3) / 0.3));
}

/** They lie on a ceiling that comes down to the horizon. */
export function clouds(color: string, amount: number): Layer {
  const light = rgb(color);
  return (x, y, under) => {
    const distance = 0.25 / (0.72 - Math.min(y, 0.62));
    const cover = texture(x * distance * 5 + 40, distance * 14, 6) - 0.5;
    return mix(under, light, limit(cover * 4) * amount * limit(1.3 - distance * 0.6));
  };
}

export function sun(left: number, top: number, color: string): Layer {
  const light = rgb(color);
  return (x, y, under) => {
    const away = Math.hypot(x - left, y - top);
    return mix(under, light, Math.exp(-away * 4.5) * 0.7 + Math.exp(-((away * 17) ** 2)) * 1.2);
  };
}

export function stars(): Layer {
  return (x, y, under) => {
    const milkyWay = Math.exp(-(((x * 0.6 + y - 0.95) * 5) ** 2)) * texture(x * 5, y * 5, 6);
    const [column, row] = [Math.floor(x * 500), Math.floor(y * 500)];
    const isStar = random(column, row) > 0.9965 - milkyWay * 0.012;
    return mix(mix(under, [190, 185, 225], milkyWay * 0.75), WHITE, isStar ? random(row, column) : 0);
  };
}

/** Mountains behind mountains, with mist in the valleys. */
export function ridges(count: number, from: number, to: number, far: string, near: string): Layer[] {
  return depths(count).map((depth, index) => {
    const base = from + (to - from) * depth;
    const color = mix(rgb(far), rgb(near), depth);
    const mist = mix(color, rgb(far), 0.55);
    const height = (x: number) => texture(x * (2.2 - depth) + index * 17, index * 9, 7) - 0.45;
    const top = onceForEachColumn((x) => base - height(x) * (0.34 - 0.1 * depth));
    return (x, y, under) => {
      const below = y - top(x);
      if (below < 0) return under;
      const relief = texture(x * 9 + below * 6, below * 14 + index * 5, 5) - 0.5;
      return shade(mix(color, mist, below * 4), 1 + relief * (0.15 + depth / 2));
    };
  });
}

export function firs(count: number, from: number, to: number, far: string, near: string): Layer[] {
  return depths(count).map((depth, index) => {
    const size = 0.05 + depth * 0.13;
    const color = mix(rgb(far), rgb(near), depth);
    const fog = mix(color, rgb(far), 0.7);
    const hill = onceForEachColumn(
      (x) => from + (to - from) * depth + (texture(x * 1.5 + index * 11, index * 3, 3) - 0.5) * 0.2,
    );
    const isTree = (tree: number, x: number, y: number) => {
      const below = y + size * (0.55 + 0.75 * random(tree, index));
      const branch = 0.6 + 0.4 * (((below / size) * 14) % 1);
      return Math.abs(x - ((tree + random(index, tree)) * size) / 4) < below * 0.2 * branch;
    };
    return (x, y, under) => {
      const below = y - hill(x);
      if (below < -size * 1.3) return under;
      const nearest = Math.floor((x / size) * 4);
      const isInside = below > -size * 0.3 || [-2, -1, 0, 1, 2].some((step) => isTree(nearest + step, x, below));
      return isInside ? mix(color, fog, (below + size * 0.6) * 3) : under;
    };
  });
}

/** The sun stands at the right: what falls to the left of a winding crest lies in the shade. */
export function dunes(count: number, from: number, to: number): Layer[] {
  const [shadow, sand] = [rgb('#7a3a1c'), rgb('#f6c486')];
  return depths(count).map((depth, index) => {
    const crest = (x: number) =>
      Math.abs(Math.sin(x * (2.4 - index * 0.35) + index * 1.9 + Math.sin(x * 3 + index) * 0.35));
    const top = onceForEachColumn((x) => from + (to - from) * depth + crest(x) * 0.16);
    return (x, y, under) => {
      const below = y - top(x);
      if (below < 0) return under;
      const bend = x + below * 0.7 + Math.sin(below * 9 + index) * 0.05;
      const light = limit(0.55 + (crest(bend) - crest(bend + 0.012)) * 26);
      const ripples = Math.sin(y * 420 + texture(x * 5, y * 5, 3) * 60) * 0.035 * limit(below * 8);
      return shade(mix(shadow, sand, 0.12 + light * 0.8), 0.97 + ripples + texture(x * 90, y * 90, 2) * 0.07);
    };
  });
}

/** Rows of plants up to the horizon, or a meadow with flowers. */
export function field(horizon: number, light: string, dark: string, flowers?: string): Layer {
  const [plants, soil, petals] = [rgb(light), rgb(dark), flowers && rgb(flowers)];
  return (x, y, under) => {
    if (y < horizon) return under;
    const distance = 1 / (y - horizon + 0.02);
    const [across, along] = [(x - 0.8) * distance, Math.log(distance) * 4];
    const tuft = texture(across * 5, along * 5, 5);
    const row = petals ? tuft : Math.sin(across * 9) * 0.5 + 0.1 + tuft * 0.8;
    const ground = shade(mix(soil, plants, row * 1.4 - 0.2), 0.75 + tuft * 0.5);
    if (!petals) return ground;
    const [column, line] = [Math.floor(across * 9), Math.floor(along * 3)];
    if (random(column, line) > texture(across * 1.5, along, 3) + 0.05) return ground;
    const away = Math.hypot(across * 9 - column - 0.3 - random(line, column) * 0.4, (along * 3 - line - 0.5) * 1.5);
    return mix(ground, shade(petals, 0.7 + tuft * 0.6), (0.42 - away) * 9);
  };
}

/** The beach from above. */
export function surf(): Layer {
  const [deep, shallow, wet, dry] = [rgb('#0a5f86'), rgb('#5fc9c6'), rgb('#b8935f'), rgb('#e9cfa2')];
  return (x, y) => {
    const shore = x * 0.5 + y * 0.75 + (texture(x * 2.5, y * 2.5, 5) - 0.5) * 0.35;
    if (shore > 0.84) return shade(mix(wet, dry, (shore - 0.8) * 4), 0.94 + texture(x * 60, y * 60, 3) * 0.12);
    const sea = mix(deep, shallow, shore * 1.25 + (texture(x * 5, y * 9, 4) - 0.5) * 0.5);
    const foam = limit((texture(x * 14, y * 14, 5) - 0.62 + limit(shore - 0.55) * 1.1) * 7);
    return mix(sea, WHITE, foam * limit((shore - 0.3) * 3));
  };
}

/** A street at night, out of focus. */
export function lights(...colors: string[]): Layer {
  const spots = Array.from({ length: 60 }, (_, index) => ({
    left: random(index, 1) * 0.67,
    top: random(index, 2) ** 0.8,
    radius: 0.02 + random(index, 3) * 0.05,
    color: shade(rgb(colors[index % colors.length] ?? ''), 0.25 + random(index, 4) * 0.5),
  }));
  return (x, y, under) => {
    let [red, green, blue] = under;
    for (const { left, top, radius, color } of spots) {
      const away = Math.hypot(x - left, y - top) / radius;
      if (away > 1.03) continue;
      const light = limit((1.03 - away) * 16) * (0.7 + 0.3 * away);
      red += color[0] * light;
      green += color[1] * light;
      blue += color[2] * light;
    }
    return [red, green, blue];
  };
}

/** Shows the layers down to the horizon, and below it once more: upside down and broken by ripples. */
export function water(horizon: number, roughness: number, ...layers: Layer[]): Layer {
  return (x, y) => {
    const below = y - horizon;
    if (below < 0) return colorAt(layers, x, y);
    const distance = 1 / (below + 0.02);
    const wave = (texture(x * distance * 1.2, Math.log(distance) * 26, 5) - 0.5) * roughness;
    const depth = Math.abs(below * 0.85 + wave * (0.12 + below * 0.9));
    return shade(colorAt(layers, x + wave * 0.05, horizon - depth), 0.84 + wave * 0.5);
  };
}

/** From 0 for the farthest to 1 for the nearest. */
function depths(count: number): number[] {
  return Array.from({ length: count }, (_, index) => (count > 1 ? index / (count - 1) : 1));
}

/** Pictures are painted column by column. */
function onceForEachColumn(height: (x: number) => number): (x: number) => number {
  let last = { x: Number.NaN, height: 0 };
  return (x) => {
    if (x !== last.x) last = { x, height: height(x) };
    return last.height;
  };
}

/** Noise with ever finer detail, between 0 and 1. */
function texture(x: number, y: number, octaves: number): number {
  let [sum, weight] = [0, 0.5];
  for (let octave = 0; octave < octaves; octave++) {
    sum += noise(x * 2 ** octave + octave * 3.7, y * 2 ** octave + octave * 1.3) * weight;
    weight /= 2;
  }
  return sum / (1 - 2 * weight);
}

function noise(x: number, y: number): number {
  const [column, row] = [Math.floor(x), Math.floor(y)];
  const [right, down] = [ease(x - column), ease(y - row)];
  const upper = random(column, row) * (1 - right) + random(column + 1, row) * right;
  const lower = random(column, row + 1) * (1 - right) + random(column + 1, row + 1) * right;
  return upper * (1 - down) + lower * down;
}

/** Always the same number for the same place. */
function random(x: number, y: number): number {
  const mixed = Math.imul(x, 374761393) ^ Math.imul(y, 668265263);
  const value = Math.imul(mixed ^ (mixed >>> 13), 1274126177);
  return ((value ^ (value >>> 16)) >>> 0) / 2 ** 32;
}

const ease = (part: number) => part * part * (3 - 2 * part);
const limit = (value: number) => Math.min(1, Math.max(0, value));
const shade = ([red, green, blue]: Color, light: number): Color => [red * light, green * light, blue * light];

function mix(from: Color, to: Color, amount: number): Color {
  const part = limit(amount);
  return [from[0] + (to[0] - from[0]) * part, from[1] + (to[1] - from[1]) * part, from[2] + (to[2] - from[2]) * part];
}

function rgb(hex: string): Color {
  const value = Number.parseInt(hex.slice(1), 16);
  return [value >> 16, (value >> 8) & 255, value & 255];
}
