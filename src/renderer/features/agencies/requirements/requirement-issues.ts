import { type FileFacts, fileFacts } from '../../../../shared/agencies/file-facts.ts';
import { agencies } from '../../../../shared/agencies/index.ts';
import type { FileRequirements, Requirement, RequirementField } from '../../../../shared/agencies/requirement.ts';
import type { AgencyInclusion } from '../../../../shared/records/agency.ts';
import type { AssetRecord, TechnicalMetadata } from '../../../../shared/records/asset.ts';

/** The messages about each technical value, named after their agencies: "Adobe Stock: Photo must be at least 4 MP." */
export type RequirementIssues = Map<RequirementField, string[]>;

interface Finding {
  agencies: string[];
  field: RequirementField;
  message: string;
}

interface RequirementDependencies {
  agencyInclusion(): AgencyInclusion;
  /** What the page knows of another file of the folder. */
  technicalOf(path: string): TechnicalMetadata | undefined;
}

export interface RequirementChecks {
  /** Only agencies that are switched on for this kind of file have messages. */
  requirementIssues(asset: AssetRecord, technical: TechnicalMetadata): RequirementIssues;
  /** One agency's messages, without its name. */
  agencyIssues(asset: AssetRecord, agency: string): string[];
  hasIssues(asset: AssetRecord): boolean;
}

/** Names agencies as their messages do, in the order in which a shared one names them. */
const LABELS = new Map(agencies.map(({ name, shortName = name }) => [name, shortName]));

/** The first that fits a message of the shared rules says which value it is about. */
const FIELD_SIGNS: readonly (readonly [RegExp, RequirementField])[] = [
  [/codec/i, 'codec'],
  [/fps/i, 'frameRate'],
  [/seconds|minutes|duration/i, 'duration'],
  [/\bMP\b/, 'resolution'],
  [/dimensions|pixels|resolution|720p|×/i, 'pixelDimensions'],
  [/RGB|color space/, 'colorSpace'],
  [/\b[MG]B\b|file size/, 'fileSize'],
];

/** Holds files against what ten agencies publish about formats, sizes and encoding. */
export function createRequirementChecks({ agencyInclusion, technicalOf }: RequirementDependencies): RequirementChecks {
  /** Each agency of each file of a folder is asked about, again and again while the user looks through it. */
  const known = new WeakMap<AssetRecord, { state: unknown[]; findings: Finding[] }>();

  function allFindings(asset: AssetRecord, technical: TechnicalMetadata): Finding[] {
    const { epsJpegCompanionPath: companion } = asset;
    const state = judgedState(asset, technical, companion ? technicalOf(companion) : undefined);
    const last = known.get(asset);
    if (last?.state.every((value, index) => value === state[index])) return last.findings;
    const findings = inFieldOrder(check(asset, technical, technicalOf));
    known.set(asset, { state, findings });
    return findings;
  }

  function isSwitchedOn(agency: string, { isVideo }: AssetRecord): boolean {
    const choice = agencyInclusion()[agency];
    return !choice || (choice.enabled !== false && choice[isVideo ? 'videos' : 'photos'] !== false);
  }

  /** Each finding with those of its agencies that are switched on. */
  function findingsFor(asset: AssetRecord, technical: TechnicalMetadata = asset.technical ?? {}): Finding[] {
    return allFindings(asset, technical)
      .map((finding) => ({ ...finding, agencies: finding.agencies.filter((agency) => isSwitchedOn(agency, asset)) }))
      .filter(({ agencies }) => agencies.length > 0);
  }

  return {
    requirementIssues(asset, technical) {
      const issues: RequirementIssues = new Map();
      for (const { agencies, field, message } of findingsFor(asset, technical)) {
        const labels = agencies.map((agency) => LABELS.get(agency)).join(' / ');
        issues.set(field, [...(issues.get(field) ?? []), `${labels}: ${message}`]);
      }
      return issues;
    },
    agencyIssues(asset, agency) {
      // Asked for each agency of each file in a folder.
      const findings = allFindings(asset, asset.technical ?? {}).filter(({ agencies }) => agencies.includes(agency));
      return findings.length > 0 && isSwitchedOn(agency, asset) ? findings.map(({ message }) => message) : [];
    },
    hasIssues: (asset) => findingsFor(asset).length > 0,
  };
}

/** Everything that the checks read of a record, which is changed in place. */
function judgedState(
  asset: AssetRecord,
  technical: TechnicalMetadata,
  companion: TechnicalMetadata | undefined,
): unknown[] {
  return [
    technical,
    companion,
    asset.type,
    asset.name,
    asset.size,
    asset.modified,
    asset.isVideo,
    asset.epsJpegCompanionPath,
    asset.epsJpegTechnical,
    asset.epsPreviewPath,
    asset.svgPreviewPath,
    asset.depositphotosPreviewTechnical,
    asset.metadata?.aiGenerated,
  ];
}

function check(
  asset: AssetRecord,
  technical: TechnicalMetadata,
  technicalOf: RequirementDependencies['technicalOf'],
): Finding[] {
  const file = fileFacts(asset, technical, technicalOf);
  const kind = kindOf(file, asset.isVideo);
  const findings = ruleFindings(asset.technical === technical ? asset : { ...asset, technical });
  const told = new Map<Requirement, Finding>();
  for (const { name, requirements } of agencies) {
    for (const requirement of requirements?.[kind] ?? []) {
      const { field, message, fails, isToldOnce } = requirement;
      if (!fails(file)) continue;
      const shared = told.get(requirement);
      if (shared) {
        shared.agencies.push(name);
        continue;
      }
      const finding = { agencies: [name], field, message: typeof message === 'string' ? message : message(file) };
      if (isToldOnce) told.set(requirement, finding);
      findings.push(finding);
    }
  }
  return findings;
}

/** Of the agencies without a list of technical requirements: the first thing to which they object. */
function ruleFindings(asset: AssetRecord): Finding[] {
  return agencies.flatMap(({ name: agency, mediaIssue, requirements }) => {
    const issue = (!requirements && mediaIssue?.(asset, 'page')) || '';
    const message = issue.replace(agency, '').replace(/^:?\s*/, '');
    return issue ? [{ agencies: [agency], field: requirementFieldFor(issue), message }] : [];
  });
}

export function requirementFieldFor(message: string): RequirementField {
  return FIELD_SIGNS.find(([sign]) => sign.test(message))?.[1] ?? 'fileType';
}

function kindOf({ type }: FileFacts, isVideo: boolean): keyof FileRequirements {
  if (isVideo) return 'video';
  if (type === 'EPS') return 'eps';
  return type === 'SVG' || type === 'AI' ? 'artboard' : 'photo';
}

/** What is said about one value stands together. */
function inFieldOrder(findings: Finding[]): Finding[] {
  if (findings.length < 2) return findings;
  const fields = new Set(findings.map(({ field }) => field));
  return [...fields].flatMap((field) => findings.filter((finding) => finding.field === field));
}
