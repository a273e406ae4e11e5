import { expect, test } from 'vitest';
import { installConsoleRedaction, redactText, redactValue } from './redaction.ts';

test.each([
  ['Authorization: Bearer abcdefgh12345', 'Authorization: Bearer [redacted]'],
  ['Basic abcdefg', 'Basic abcdefg'],
  ['ftp://anna:secret@ftp.example/in', 'ftp://[redacted]:[redacted]@ftp.example/in'],
  ['url_ftp://anna@mail.example:secret@ftp.example', 'url_ftp://[redacted]:[redacted]@ftp.example'],
  ['https://a.example/?page=2&token=abc&size=3', 'https://a.example/?page=2&token=[redacted]&size=3'],
  ['monkey=banana', 'monkey=banana'],
  ['sk-abcdefghijklmnop1234', '[redacted]'],
])('%s', (text, expected) => expect(redactText(text)).toBe(expected));

test('a file name cannot steer the terminal', () => {
  expect(redactText('\x1b[2Jsea\x07\rgone\x9b1m.jpg\tkept\r\n')).toBe('�[2Jsea��gone�1m.jpg\tkept\r\n');
});

test('fields with secret names lose their value at any depth, cycles end', () => {
  const value: Record<string, unknown> = { user: 'x', login: { Password: 'p', apiKeys: ['a'] } };
  value.self = value;
  expect(redactValue(value)).toEqual({
    user: 'x',
    login: { Password: '[redacted]', apiKeys: '[redacted]' },
    self: '[circular]',
  });
});

test('a console is wrapped once, and errors keep their code', () => {
  const lines: unknown[][] = [];
  const write = (...args: unknown[]) => void lines.push(args);
  const target = { log: write, info: write, warn: write, error: write, debug: write };
  installConsoleRedaction(installConsoleRedaction(target));
  target.warn('x', Object.assign(new Error('token=abc'), { code: 'E1', detail: 'lost' }));
  expect(lines).toHaveLength(1);
  expect(lines[0]?.[1]).toMatchObject({ message: 'token=[redacted]', code: 'E1' });
  expect(lines[0]?.[1]).not.toHaveProperty('detail');
});
