// @vitest-environment happy-dom
import { expect, test, vi } from 'vitest';
import type { WorkspaceApi } from '../../../shared/bridge/workspace.ts';
import type { PreflightResult } from '../../../shared/records/upload.ts';
import { createRequirementChecks } from '../agencies/requirements/requirement-issues.ts';
import { createUploadPreflight } from './upload-preflight.ts';

// The page's own requirement checks run on the api's answer here, so the test covers how `judge`
// hands the preview's path and technical data on to them.
test('a vector may go to Depositphotos by the picture beside it, whatever their formats', async () => {
  const item = { sourcePath: '/art/logo.ai', agency: 'Depositphotos' };
  const answer: PreflightResult = {
    ...{ ...item, ok: true, fileReadable: true, filename: 'logo.ai', extension: 'AI', mediaKind: 'photo' },
    fileSizeBytes: 2_000_000,
    svgPreviewPath: '/art/logo.png',
    depositphotosPreviewTechnical: { width: 3000, height: 2000, colorSpace: 'sRGB' },
  };
  const api = { preflightUploadItem: async () => answer } as Partial<WorkspaceApi> as WorkspaceApi;
  // Knows no technical data of its own, so the verdict rests on what the answer brings along.
  const checks = createRequirementChecks({ agencyInclusion: () => ({}), technicalOf: () => undefined });
  const preflight = createUploadPreflight(
    { api, extensions: { ferlaneAgencyTechnicalIssues: checks.agencyIssues } },
    () => {},
  );
  preflight.sync([item]);
  // The look ends after `sync` has returned, hence the waiting. The answer has no metadata: that
  // leaves `metadataReady` false but does not refuse the file.
  await vi.waitFor(() => expect(preflight.verdictOf(item)).toEqual({ state: 'ok', metadataReady: false }));
});
