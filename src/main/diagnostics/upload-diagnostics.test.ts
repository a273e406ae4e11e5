import { expect, test } from 'vitest';
import type { UploadFailureDiagnostic } from '../../shared/records/upload.ts';
import { anonymiseDetails } from './anonymise.ts';
import { fitLogs, reportBody } from './bug-reports.ts';
import { createDiskFullNotifier } from './disk-full.ts';
import { createUploadDiagnostics } from './upload-diagnostics.ts';

const silent = { info: () => {}, warn: () => {}, error: () => {} };

test('a failed attempt is kept with its first event and the newest 159', () => {
  const stored: UploadFailureDiagnostic[] = [];
  const store = { record: (failure: UploadFailureDiagnostic) => void stored.push(failure), list: () => stored };
  const diagnostics = createUploadDiagnostics({ logger: silent, getStore: () => store });
  diagnostics.uploadLog('info', 'job.started', { jobId: 7, agency: 'Pond5', filename: 'Sea.jpg', retryCount: 1 });
  for (let step = 0; step < 200; step++) diagnostics.uploadLog('info', 'transfer.step', { jobId: 7, step });
  diagnostics.uploadLog('error', 'job.failed', { jobId: 7, message: 'Sea.jpg was refused: Bearer 0123456789ab' });
  expect(stored).toHaveLength(1);
  expect(stored[0]?.events).toHaveLength(160);
  expect(stored[0]?.events[0]).toMatchObject({ event: 'job.started', details: { agency: 'Pond5', retryCount: 1 } });
  expect(stored[0]?.events.at(-1)?.details).toEqual({ message: '[asset] was refused: Bearer [redacted]' });
});

test('a report tells nothing of the login, also where the server repeats it', () => {
  const { uploadLog, hideLogin, getRecentFailedUploadDiagnostics } = createUploadDiagnostics({
    logger: silent,
    getStore: () => null,
  });
  hideLogin(['ann', 'ann+(1)', 'agency.example', undefined]);
  uploadLog('info', 'job.started', { jobId: 1, agency: 'Annual', filename: 'a.jpg' });
  const message = '530 Login of ANN with "ann+(1)" cannot go on at agency.example';
  uploadLog('error', 'job.failed', { jobId: 1, message });
  const [failure] = getRecentFailedUploadDiagnostics();
  expect(failure?.events[0]?.details).toEqual({ agency: 'Annual' });
  expect(failure?.events[1]?.details.message).toBe('530 Login of [login] with "[login]" cannot go on at [login]');
});

test.each([
  ['other.jpg failed', '[asset] failed'],
  ['cannot send Ярмарка.jpg and 海.png', 'cannot send [asset] and [asset]'],
  ['at https://x.example/a?b now', 'at [url] now'],
  ['C:\\Users\\Two Words\\Pictures\\x.dat gone', '[path] gone'],
  ['/home/anna/My Photos/a b: denied', '[path]: denied'],
  ['from 10.0.0.12 by anna@mail.example', 'from [address] by [email]'],
  ['connect ETIMEDOUT 2606:4700::6810:85e5:21 at 12:30:05', 'connect ETIMEDOUT [address] at 12:30:05'],
  ['getaddrinfo ENOTFOUND ftp-3.agency.example', 'getaddrinfo ENOTFOUND [address]'],
])('%s', (message, expected) => expect(anonymiseDetails({ message }, { filename: '' })).toEqual({ message: expected }));

test('a report carries only what fits and refuses what is wrong', () => {
  const event = { at: '', level: 'info', event: 'x', details: { text: 'y'.repeat(100) } };
  const attempt = (number: number) => ({
    attempt: number,
    agency: '',
    startedAt: '',
    failedAt: '',
    events: Array.from({ length: 10 }, () => event),
  });
  expect(JSON.parse(fitLogs([attempt(3), attempt(2), attempt(1)], 2000) ?? '')).toMatchObject([{ attempt: 3 }]);
  expect(JSON.parse(fitLogs([attempt(1)], 1000) ?? '')[0].events.length).toBeLessThan(8);
  expect(fitLogs([attempt(1)], 100)).toBeNull();
  const parts = { version: '1.2', platform: 'sunos', osRelease: '', language: 'fr', attempts: [] };
  const payload = { message: ' Help ', reportId: 'a'.repeat(32), includeLogs: false };
  expect(reportBody({ ...parts, payload })).toMatchObject({
    message: 'Help',
    app_version: '0.0.0',
    platform: 'linux',
    language: 'en',
  });
  expect(() => reportBody({ ...parts, payload: { ...payload, message: ' ' } })).toThrow('Describe the problem');
  expect(() => reportBody({ ...parts, payload: { ...payload, reportId: 'A'.repeat(32) } })).toThrow('Invalid report.');
});

test('a full disk is told at most once in ten minutes', async () => {
  const shown: string[] = [];
  let minutes = 0;
  const notify = createDiskFullNotifier({
    showMessage: (_title, detail) => shown.push(detail),
    getFreeMegabytes: () => 3,
    now: () => minutes * 60_000,
  });
  const full = Object.assign(new Error(), { code: 'ENOSPC' });
  for (minutes of [0, 5, 11]) expect(notify(full)).toBe(true);
  expect(notify(Object.assign(new Error(), { code: 'EACCES' }))).toBe(false);
  await new Promise((resolve) => setTimeout(resolve, 5));
  expect(shown).toHaveLength(2);
  expect(shown[0]).toContain('Available disk space: 3 MB.');
});
