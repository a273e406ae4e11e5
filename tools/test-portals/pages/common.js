// What the pages of all test portals share: the uploads, and fields managed like those of a script framework.

let underWay = 0;

addEventListener('beforeunload', (event) => {
  if (underWay > 0) event.preventDefault();
});

const pause = (ms) => new Promise((resolve) => setTimeout(resolve, ms));

/** Sends a file in pieces, as fast as the server takes them. Answers "uploaded", "signed-out", or why it was refused. */
async function sendFile(file, { batch = '', onBegun = () => {}, onProgress = () => {} } = {}) {
  underWay++;
  try {
    const begun = await post('/upload', JSON.stringify({ name: file.name, size: file.size, batch }));
    if (begun.status === 401) return 'signed-out';
    const { id, pieces, refusal } = await begun.json();
    if (refusal) return refusal;
    const pieceSize = Math.ceil(file.size / pieces);
    onBegun(id);
    for (let piece = 0; piece < pieces; piece++) {
      onProgress(Math.round((piece * 100) / pieces));
      const part = file.slice(piece * pieceSize, (piece + 1) * pieceSize);
      const answer = await post(`/upload/${id}?piece=${piece}`, part);
      if (answer.status === 401) return 'signed-out';
    }
    return 'uploaded';
  } finally {
    underWay--;
  }
}

/** A connection that comes back is no reason to give up. */
async function post(address, body) {
  while (true) {
    try {
      return await fetch(address, { method: 'POST', body });
    } catch {
      await pause(1000);
    }
  }
}

/**
 * Keeps a field's value in the page's own state, as script frameworks do: a plain assignment by a script is not
 * noticed, and is undone.
 */
function manageField(input, onChange) {
  const native = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value');
  let noticed = input.value;
  let state = input.value;
  Object.defineProperty(input, 'value', {
    configurable: true,
    get: () => native.get.call(input),
    set: (value) => {
      noticed = String(value);
      native.set.call(input, value);
    },
  });
  input.addEventListener('input', () => {
    const value = native.get.call(input);
    if (value !== noticed) {
      state = value;
      noticed = value;
      onChange?.(value);
    }
    native.set.call(input, state);
  });
  return {
    get: () => state,
    set: (value) => {
      state = value;
      noticed = value;
      native.set.call(input, value);
    },
  };
}

Object.assign(globalThis, { sendFile, manageField });
