/*
 * Exports an empty read-only list, so it contributes no attribute rules.
 */
import type { TextRule } from '../../shared/translation/rule.ts';

export const attributeRules: readonly TextRule[] = [];
