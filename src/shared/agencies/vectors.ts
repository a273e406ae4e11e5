import { ui } from '../ui.ts';
import { fileType, isVideo, type RequirementAsset } from './requirement-asset.ts';

export const isStill = (file: RequirementAsset, ...types: string[]): boolean =>
  !isVideo(file) && types.includes(fileType(file));

/** Whether a JPEG of the same name lies beside the file; null when its folder cannot be read. */
function hasJpegBeside({ hasJpegCompanion, epsJpegCompanionPath, svgPreviewPath }: RequirementAsset): boolean | null {
  if (hasJpegCompanion !== undefined) return hasJpegCompanion;
  return Boolean(epsJpegCompanionPath) || /\.jpe?g$/i.test(svgPreviewPath ?? '');
}

/** Why a vector that is sold with its JPEG cannot be sent, or the empty text. */
export function jpegIssue(file: RequirementAsset, messages: { missing: string; unknown: string }): string {
  const found = hasJpegBeside(file);
  if (found === null) return messages.unknown;
  return found ? '' : messages.missing;
}

export const vectorRefusal = (agency: string, file: RequirementAsset): string =>
  isStill(file, 'SVG', 'AI') ? ui`${agency} does not accept ${fileType(file)} files for direct vector upload.` : '';
