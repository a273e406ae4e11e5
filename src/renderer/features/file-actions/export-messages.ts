import type { CsvAsset } from '../../../shared/exports/csv.ts';
import { limits as limits123rf } from '../../../shared/rules/requirements/123rf.ts';
import { metadataIssue as storyblocksIssue } from '../../../shared/rules/requirements/storyblocks.ts';
import { categoryFor } from '../../../shared/rules/requirements/video-hive.ts';
import { textOf } from '../../../shared/rules/text.ts';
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
  switch (agency) {
    case 'Shutterstock':
      return ui('No files in this scope use a Shutterstock-supported filename extension.');
    case 'VideoHive':
    case 'Storyblocks':
      return ui('There are no videos in this scope to export.');
    case 'Dreamstime':
      return ui('There are no images or illustrations in this scope to export.');
    case 'Depositphotos':
      return ui('There are no Depositphotos-supported assets in this scope to export.');
    case '123RF':
      return ui('There are no JPG images, EPS vectors or videos in this scope to export for 123RF.');
    default:
      return ui('There are no files in this scope to export.');
  }
}

/** What was saved, and what the user should know of it; `hasProblems` when there is something. */
export function savedMessage({ agency, scope, zipped, inScope, taken }: SavedExport) {
  const problems = problemsOf(agency, inScope - taken.length, taken);
  const text = [savedText(agency, scopes[scope], zipped, taken), ...problems].join(' · ');
  return { text: `${text}.`, hasProblems: problems.length > 0 };
}

function savedText(agency: string, scope: string, zipped: boolean, taken: readonly CsvAsset[]): string {
  if (agency === 'Dreamstime' && zipped) return ui`Dreamstime image and video CSVs saved in a ZIP for ${scope}`;
  if (agency !== 'Shutterstock') return ui`Metadata CSV saved for ${scope} · ${agency}`;
  if (zipped) return ui`Image and video CSVs saved in a ZIP for ${scope} · Shutterstock`;
  return taken[0]?.isVideo
    ? ui`Video CSV saved for ${scope} · Shutterstock`
    : ui`Image CSV saved for ${scope} · Shutterstock`;
}

function problemsOf(agency: string, omitted: number, taken: readonly CsvAsset[]): string[] {
  const count = (isProblem: (asset: CsvAsset) => boolean) => taken.filter(isProblem).length;
  const unsupported = counted(
    omitted,
    ui`${omitted} unsupported file omitted`,
    ui`${omitted} unsupported files omitted`,
  );
  switch (agency) {
    case 'Shutterstock':
      return unsupported;
    case 'Depositphotos':
      return counted(
        omitted,
        ui`${omitted} unsupported or AI-generated file omitted`,
        ui`${omitted} unsupported or AI-generated files omitted`,
      );
    case '123RF': {
      const long = count(({ metadata }) => textOf(metadata?.description).length > limits123rf.descriptionCharacters);
      return [
        ...unsupported,
        ...counted(
          long,
          ui`${long} description exceeds 180 characters`,
          ui`${long} descriptions exceed 180 characters`,
        ),
      ];
    }
    case 'Storyblocks': {
      const refused = count(({ metadata }) => storyblocksIssue(metadata) !== '');
      return counted(
        refused,
        ui`${refused} file has a title (16–140 characters) or keyword count (6–100) Storyblocks would reject`,
        ui`${refused} files have a title (16–140 characters) or keyword count (6–100) Storyblocks would reject`,
      );
    }
    case 'VideoHive': {
      const unmapped = count(({ metadata }) => !categoryFor(metadata?.category));
      return counted(
        unmapped,
        ui`${unmapped} video had no matching VideoHive category from Category 1`,
        ui`${unmapped} videos had no matching VideoHive category from Category 1`,
      );
    }
    default:
      return [];
  }
}

function counted(count: number, one: string, several: string): string[] {
  if (count <= 0) return [];
  return [count === 1 ? one : several];
}
