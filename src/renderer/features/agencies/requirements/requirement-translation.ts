import { spanishRequirements } from './spanish-requirements.ts';

/** An agency's own messages in Spanish, Dutch and German, by the English text; {a} stands for its name. */
export type AgencyRequirementTexts = (
  agency: string,
) => ReadonlyMap<string, readonly [spanish: string, dutch: string, german: string]> | undefined;

declare module '../../../runtime/context.ts' {
  interface WorkspaceExtensions {
    agencyRequirementTexts?: AgencyRequirementTexts;
  }
}

const LANGUAGES = ['es', 'nl', 'de'];

/** Spanish texts for messages that carry a value. */
const PATTERNS: readonly (readonly [RegExp, string])[] = [
  [
    /^(SVG|AI) artboard dimensions are unavailable, so the 15–65 MP requirement cannot be verified\.$/,
    'No se conocen las dimensiones de la mesa de trabajo $1; no se puede verificar el requisito de 15 a 65 MP.',
  ],
  [/^(SVG|AI) artboard must be 15–65 MP\.$/, 'La mesa de trabajo $1 debe tener entre 15 y 65 MP.'],
  [
    /^(SVG|AI) is not an accepted direct upload format for this agency\.$/,
    '$1 no se acepta como formato de subida directa para esta agencia.',
  ],
  [
    /^This resolution\/orientation has a ([356] GB) maximum\.$/,
    'Esta resolución y orientación tienen un máximo de $1.',
  ],
  [/^allows at most 4096 MB per video\.$/, 'permite como máximo 4096 MB por vídeo.'],
  [/^allows at most 50 MB per image or vector ZIP\.$/, 'permite como máximo 50 MB por imagen o ZIP vectorial.'],
  [
    /^matching JPEG\/PNG preview is (.+); at least 3\.8 MP is required\.$/,
    'la vista previa JPEG/PNG correspondiente mide $1; se requieren al menos 3,8 MP.',
  ],
];

/**
 * A requirement's text for a page in this language: "Adobe Stock: Photo must be at least 4 MP." Where there is no
 * translation it stays English.
 */
export function translateRequirement(
  reason: string,
  language: string,
  textsOf: AgencyRequirementTexts = () => undefined,
): string {
  const { labels, message } = split(reason);
  const own = textsOf(labels)?.get(message)?.[LANGUAGES.indexOf(language)];
  // Such a text is a sentence that names its agency.
  if (own !== undefined) return own.replaceAll('{a}', labels);
  return language === 'es' ? `${labels && `${labels}: `}${inSpanish(message)}` : reason;
}

function split(reason: string): { labels: string; message: string } {
  const end = reason.indexOf(': ');
  return end < 0 ? { labels: '', message: reason } : { labels: reason.slice(0, end), message: reason.slice(end + 2) };
}

function inSpanish(message: string): string {
  const pattern = PATTERNS.find(([english]) => english.test(message));
  return pattern ? message.replace(...pattern) : (spanishRequirements.get(message) ?? message);
}
