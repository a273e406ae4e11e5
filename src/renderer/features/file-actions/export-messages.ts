import { agencyNamed } from '../../../shared/agencies/index.ts';
import type { CsvAsset } from '../../../shared/exports/csv.ts';
import { ui } from '../../../shared/ui.ts';

export type ExportScope = keyof typeof scopes;

export const scopes = {
  all: ui('all assets'),
  uploaded: ui('uploaded assets'),
  selected: ui('selected assets'),
};

interface SavedExport {
  agency: string;
  scope: ExportScope;
  zipped: boolean;
  /** How many assets the scope has; the agency does not take all of them. */
  inScope: number;
  taken: readonly CsvAsset[];
}

/** Why there is nothing to export. */
export function emptyMessage(agency: string, scope: ExportScope): string {
  if (scope === 'uploaded') return ui`No ${agency} assets are marked Uploaded in this scope.`;
  return agencyNamed(agency)?.csv?.nothing ?? ui('There are no files in this scope to export.');
}

/** What was saved, and what the user should know of it; `hasProblems` when there is something. */
export function savedMessage({ agency, scope, zipped, inScope, taken }: SavedExport) {
  const problems = agencyNamed(agency)?.csv?.notices?.(taken, inScope - taken.length) ?? [];
  const text = [...savedText(agency, scopes[scope], zipped, taken), ...problems].join(' · ');
  return { text: `${text}.`, hasProblems: problems.length > 0 };
}

function savedText(agency: string, scope: string, zipped: boolean, taken: readonly CsvAsset[]): string[] {
  if (agency === 'Dreamstime' && zipped) return [ui`Dreamstime image and video CSVs saved in a ZIP for ${scope}`];
  if (agency !== 'Shutterstock') return [ui`Metadata CSV saved for ${scope}`, agency];
  if (zipped) return [ui`Image and video CSVs saved in a ZIP for ${scope}`, agency];
  return [taken[0]?.isVideo ? ui`Video CSV saved for ${scope}` : ui`Image CSV saved for ${scope}`, agency];
}
