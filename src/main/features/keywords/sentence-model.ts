import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { Tokenizer } from '@huggingface/tokenizers';
import { InferenceSession, Tensor } from 'onnxruntime-node';
import './private-model.ts';

/** One vector of length one for each text, so that the dot product of two is their similarity. */
export type SentenceModel = (texts: readonly string[]) => Promise<Embeddings>;

export interface Embeddings {
  /** How many vectors, and how long each. */
  shape: readonly number[];
  vectors: Float32Array[];
}

/** Masked out, so that it counts for nothing. */
const PADDING = 1n;

/** Loads the model from its folder; nothing is ever fetched. */
export async function loadSentenceModel(folder: string, maxLength?: number): Promise<SentenceModel> {
  const json = (file: string) => JSON.parse(readFileSync(join(folder, file), 'utf8'));
  const tokenizer = new Tokenizer(json('tokenizer.json'), json('tokenizer_config.json'));
  const session = await InferenceSession.create(join(folder, 'onnx', 'model_quantized.onnx'), {
    intraOpNumThreads: 2,
    interOpNumThreads: 1,
  });
  return async (texts) => {
    const rows = texts.map((text) => shortened(tokenizer.encode(text).ids, maxLength));
    const longest = Math.max(0, ...rows.map(({ length }) => length));
    const ids = new BigInt64Array(rows.length * longest).fill(PADDING);
    const mask = new BigInt64Array(ids.length);
    for (const [index, row] of rows.entries()) {
      ids.set(row.map(BigInt), index * longest);
      mask.fill(1n, index * longest, index * longest + row.length);
    }
    const tensor = (data: BigInt64Array) => new Tensor('int64', data, [rows.length, longest]);
    const answer = await session.run({ input_ids: tensor(ids), attention_mask: tensor(mask) });
    const output = answer.last_hidden_state;
    if (!output) throw new Error('The embedding model gave no token vectors.');
    const [count = 0, tokens = 0, width = 0] = output.dims;
    const states = output.data as Float32Array;
    const vectors = rows.map((row, index) => {
      const start = index * tokens * width;
      return meanDirection(states.subarray(start, start + row.length * width), width);
    });
    return { shape: [count, width], vectors };
  };
}

/** The tokenizer itself never shortens a text. The closing token stays, as the model has learnt it. */
function shortened(ids: number[], maxLength = ids.length): number[] {
  return ids.length > maxLength ? [...ids.slice(0, maxLength - 1), ...ids.slice(-1)] : ids;
}

function meanDirection(states: Float32Array, width: number): Float32Array {
  const sum = new Float32Array(width);
  for (let start = 0; start < states.length; start += width) {
    for (let place = 0; place < width; place++) (sum[place] as number) += states[start + place] as number;
  }
  const length = Math.sqrt(dotProduct(sum, sum)) || 1;
  return sum.map((value) => value / length);
}

/** Over the shorter of the two. */
export function dotProduct(a: Float32Array, b: Float32Array): number {
  const length = Math.min(a.length, b.length);
  let sum = 0;
  for (let place = 0; place < length; place++) sum += (a[place] as number) * (b[place] as number);
  return sum;
}
