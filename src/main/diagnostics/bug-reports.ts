import { release } from 'node:os';
import type { UploadFailureDiagnostic } from '../../shared/records/upload.ts';
import { ui } from '../../shared/ui.ts';
import type { WorkspaceGroup } from '../ipc/caller.ts';

const MAX_MESSAGE = 10_000;
const MAX_LOGS = 200_000;
const languages = ['en', 'es', 'nl', 'de'];
const platforms = ['darwin', 'win32', 'linux'];

interface Dependencies {
  getVersion(): string;
  getLanguage(): string;
  getRecentFailedUploadDiagnostics(): UploadFailureDiagnostic[];
  sendBugReport(body: Record<string, unknown>): Promise<unknown>;
}

/** The page gives the message, an id and a choice; everything else of a report is gathered here. */
export function createBugReportHandlers(dependencies: Dependencies): WorkspaceGroup<'diagnostics'> {
  return {
    sendBugReport: async (_caller, payload) => {
      try {
        const attempts = payload.includeLogs === true ? dependencies.getRecentFailedUploadDiagnostics() : [];
        await dependencies.sendBugReport(
          reportBody({
            payload,
            attempts,
            version: dependencies.getVersion(),
            platform: process.platform,
            osRelease: release(),
            language: dependencies.getLanguage(),
          }),
        );
        return { ok: true };
      } catch (error) {
        return { ok: false, error: (error instanceof Error && error.message) || ui('The report could not be sent.') };
      }
    },
  };
}

interface ReportParts {
  payload: { message?: unknown; reportId?: unknown; includeLogs?: unknown };
  version: string;
  platform: string;
  osRelease: string;
  language: string;
  attempts: UploadFailureDiagnostic[];
}

export function reportBody(parts: ReportParts): Record<string, unknown> {
  const { payload, version, platform, osRelease, language, attempts } = parts;
  const message = typeof payload.message === 'string' ? payload.message.trim() : '';
  if (!message) throw new Error(ui('Describe the problem before sending the report.'));
  if (message.length > MAX_MESSAGE) throw new Error(ui('The message is too long.'));
  if (!/^[0-9a-f]{32}$/.test(String(payload.reportId))) throw new Error('Invalid report.');
  const logs = payload.includeLogs === true ? fitLogs(attempts) : null;
  return {
    report_id: payload.reportId,
    message,
    app_version: /^\d{1,3}\.\d{1,3}\.\d{1,3}(?:[-+][A-Za-z0-9.-]{1,20})?$/.test(version) ? version : '0.0.0',
    platform: platforms.includes(platform) ? platform : 'linux',
    os_version: osRelease.slice(0, 40),
    language: languages.includes(language) ? language : 'en',
    ...(logs && { logs }),
  };
}

/** The newest attempts that fit, as JSON; of a single one that is too long, its newest events. */
export function fitLogs(attempts: UploadFailureDiagnostic[], limit = MAX_LOGS): string | null {
  let kept = attempts.filter(Boolean);
  if (kept.length === 0) return null;
  while (kept.length > 1 && JSON.stringify(kept).length > limit) kept = kept.slice(0, -1);
  let [newest] = kept;
  while (newest && newest.events.length > 1 && JSON.stringify(kept).length > limit) {
    newest = { ...newest, events: newest.events.slice(Math.ceil(newest.events.length * 0.3)) };
    kept = [newest];
  }
  const text = JSON.stringify(kept);
  return text.length > limit ? null : text;
}
