import type { TextRule } from '../../shared/translation/rule.ts';

export const phraseRules: readonly TextRule[] = [];
