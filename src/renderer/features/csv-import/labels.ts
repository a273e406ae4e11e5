/*
 * Turns the choices of the CSV import settings into option elements. Each table pairs the value
 * that an option carries with the text it shows, and the options keep the order of the table.
 */
import { ui } from '../../../shared/ui.ts';
import { element } from '../../runtime/elements.ts';

/** What the choices of the configuration are called, in the order in which they are offered. */
type Labels = readonly (readonly [value: string, label: string])[];

export const separatorLabels: Labels = [
  ['any', ui('Comma, semicolon or pipe')],
  [',', ui('Comma ,')],
  [';', ui('Semicolon ;')],
  ['|', ui('Pipe |')],
];
/**
 * `parseCsv` detects the delimiter for 'auto' and takes any other value as the separator itself,
 * so these must be the real characters.
 */
export const delimiterLabels: Labels = [
  ['auto', ui('Detect automatically')],
  [',', ui('Comma ,')],
  [';', ui('Semicolon ;')],
  ['\t', ui('Tab')],
];
/**
 * `decodeCsvBytes` hands any value but 'auto' to `TextDecoder`, which throws on an encoding name
 * it does not know.
 */
export const encodingLabels: Labels = [
  ['auto', ui('Detect automatically')],
  ['utf-8', 'UTF-8'],
  ['windows-1252', ui('Windows (Excel)')],
];
export const matchModeLabels: Labels = [
  ['with-extension', ui('File name with extension (IMG_1.jpg)')],
  ['without-extension', ui('File name without extension (IMG_1)')],
];
export const overwriteLabels: Labels = [
  ['overwrite', ui('Replace existing values')],
  ['fill-empty', ui('Only fill empty fields')],
];

export const labelledOptions = (labels: Labels): HTMLOptionElement[] =>
  labels.map(([value, label]) => element('option', { value }, label));
