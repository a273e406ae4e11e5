/** Writes an ONNX model that looks up one vector for each word: a table with the inputs and output of a real one. */
export function onnxGraph(table: Int8Array, rows: number, columns: number, scale: number): Buffer {
  const graph = message(
    7,
    node('Gather', ['table', 'input_ids'], 'rows'),
    node('DequantizeLinear', ['rows', 'scale'], 'last_hidden_state'),
    node('Identity', ['attention_mask'], 'mask'),
    text(2, 'development'),
    tensor('table', INT8, [rows, columns], bytesOf(table)),
    tensor('scale', FLOAT, [], bytesOf(new Float32Array([scale]))),
    value(11, 'input_ids', INT64, ['batch', 'tokens']),
    value(11, 'attention_mask', INT64, ['batch', 'tokens']),
    value(12, 'last_hidden_state', FLOAT, ['batch', 'tokens', columns]),
  );
  const operatorSet = message(8, text(1, ''), integer(2, 13));
  return Buffer.concat([integer(1, 8), graph, operatorSet]);
}

const FLOAT = 1;
const INT8 = 3;
const INT64 = 7;

const node = (operator: string, inputs: string[], output: string) =>
  message(1, ...inputs.map((input) => text(1, input)), text(2, output), text(4, operator));

const tensor = (name: string, type: number, dimensions: number[], data: Uint8Array) =>
  message(5, ...dimensions.map((size) => integer(1, size)), integer(2, type), text(8, name), bytes(9, data));

function value(field: number, name: string, type: number, dimensions: (string | number)[]): Buffer {
  const shape = dimensions.map((size) => message(1, typeof size === 'number' ? integer(1, size) : text(2, size)));
  return message(field, text(1, name), message(2, message(1, integer(1, type), message(2, ...shape))));
}

// Protocol buffers: each field is a number with its kind, then its content.
const message = (field: number, ...parts: Buffer[]) => bytes(field, Buffer.concat(parts));
const text = (field: number, content: string) => bytes(field, Buffer.from(content));
const bytes = (field: number, content: Uint8Array) =>
  Buffer.concat([variableInteger(field * 8 + 2), variableInteger(content.length), content]);
const integer = (field: number, content: number) =>
  Buffer.concat([variableInteger(field * 8), variableInteger(content)]);

/** Seven bits a byte, the lowest first; the top bit says that more follow. */
function variableInteger(content: number): Buffer {
  const result: number[] = [];
  let rest = content;
  while (rest > 127) {
    result.push((rest % 128) + 128);
    rest = Math.floor(rest / 128);
  }
  return Buffer.from([...result, rest]);
}

const bytesOf = ({ buffer, byteOffset, byteLength }: ArrayBufferView) => new Uint8Array(buffer, byteOffset, byteLength);
