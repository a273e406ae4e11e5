import type { ServerResponse } from 'node:http';

/** How a route answers when it is told to misbehave. */
export interface Behaviour {
  /** Refuses with this status, and with this code in the answer's JSON. */
  status?: number;
  code?: string;
  /** Answers this text instead of its own, whatever it is. */
  body?: string;
  /** Waits with the answer. */
  waitFor?: Promise<unknown>;
  /** Breaks the connection off after so many bytes of the body; 0 gives no answer at all. */
  cutAfter?: number;
  /** Changes the byte at this place of the file. */
  wrongByte?: number;
  /** Sends so many bytes more than the file has. */
  extraBytes?: number;
  /** Sends the whole file although only the rest was asked for. */
  ignoreRange?: boolean;
  /** Points somewhere else. */
  redirect?: string;
}

export interface Answer {
  status: number;
  headers: Record<string, string>;
  body: Buffer;
}

export const json = (status: number, value: unknown): Answer => ({
  status,
  headers: { 'Content-Type': 'application/json' },
  body: Buffer.from(JSON.stringify(value)),
});

export const refusal = (status: number, code: string): Answer => json(status, { code });

/** What goes out in place of the route's own answer: a request that is refused has no effect. */
export function changed(answer: () => Answer, behaviour: Behaviour): Answer {
  const { status, code, body, redirect } = behaviour;
  if (redirect) return { status: 302, headers: { Location: redirect }, body: Buffer.alloc(0) };
  if (body !== undefined) return { status: status ?? 200, headers: {}, body: Buffer.from(body) };
  return status ? json(status, code ? { code } : {}) : answer();
}

/** The file as it is sent: damaged when told so. */
export function damaged(file: Buffer, { wrongByte, extraBytes = 0 }: Behaviour): Buffer {
  const copy = Buffer.concat([file, Buffer.alloc(extraBytes)]);
  if (wrongByte !== undefined) copy.writeUInt8(copy.readUInt8(wrongByte) ^ 1, wrongByte);
  return copy;
}

export function send(response: ServerResponse, { status, headers, body }: Answer, cutAfter?: number): void {
  if (cutAfter === 0) {
    response.destroy();
    return;
  }
  response.writeHead(status, { ...headers, 'Content-Length': body.length });
  if (cutAfter === undefined || cutAfter >= body.length) response.end(body);
  // The pause lets the bytes arrive before the connection breaks.
  else response.write(body.subarray(0, cutAfter), () => setTimeout(() => response.destroy(), 100));
}
