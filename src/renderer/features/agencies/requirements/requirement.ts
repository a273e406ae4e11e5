import type { FileFacts } from './file-facts.ts';

/** The technical value that a message is about, as the inspector's rows name it. */
export type RequirementField =
  | 'fileType'
  | 'colorSpace'
  | 'fileSize'
  | 'captured'
  | 'pixelDimensions'
  | 'resolution'
  | 'duration'
  | 'frameRate'
  | 'codec';

export const ADOBE = 'Adobe Stock';
export const DREAMSTIME = 'Dreamstime';
export const GETTY = 'Getty Images / iStock';
export const POND5 = 'Pond5';
export const SHUTTERSTOCK = 'Shutterstock';
export const VIDEOHIVE = 'VideoHive';

/** What agencies ask of a file, and what they are told when it falls short. */
export interface Requirement {
  /** They share the message. */
  agencies: readonly string[];
  field: RequirementField;
  message: string | ((file: FileFacts) => string);
  fails(file: FileFacts): boolean;
}

export function requirement(
  agencies: string | readonly string[],
  field: RequirementField,
  message: Requirement['message'],
  fails: Requirement['fails'],
): Requirement {
  return { agencies: typeof agencies === 'string' ? [agencies] : agencies, field, message, fails };
}

/** The same requirement for several agencies, each with a message of its own. */
export function forEach(
  agencies: readonly string[],
  ...[field, message, fails]: [RequirementField, Requirement['message'], Requirement['fails']]
): Requirement[] {
  return agencies.map((agency) => requirement(agency, field, message, fails));
}

export const isUnknown = Number.isNaN;
