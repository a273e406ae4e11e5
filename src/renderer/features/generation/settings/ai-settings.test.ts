/*
 * Checks how stored settings are repaired, how entered settings are refused and which presets
 * survive in a stored list. The tables pair an input with the expected outcome, so a new case
 * needs just another row.
 */
import { expect, test } from 'vitest';
import { normalizeSettings, validate } from './ai-settings.ts';
import { createStarterAiPresets, normalizePresets } from './preset-records.ts';

// The right side names only the fields that matter to a case. The name 'constructor' exists on
// every plain object by inheritance, so it shows that only own keys count as a mix.
test.each([
  [{}, { keywordMin: 10, keywordMax: 50, videoStills: 6, keywordMix: 'factual', style: 'factual' }],
  [
    { keywordMin: 3, keywordMax: 60 },
    { keywordMin: 7, keywordMax: 50 },
  ],
  [{ keywordMin: 0 }, { keywordMin: 7 }],
  [
    { keywordMin: 40, keywordMax: 20 },
    { keywordMin: 40, keywordMax: 40 },
  ],
  [{ videoStills: '9' }, { videoStills: 9 }],
  [
    { videoStills: 5, photoAnalysisSize: 'low' },
    { videoStills: 6, photoAnalysisSize: 'original' },
  ],
  [
    { keywordMix: 'constructor', style: 'visual' },
    { keywordMix: 'factual', style: 'factual' },
  ],
  [{ keywordMix: 'visual' }, { style: 'evocative' }],
  [
    { cinematic: true, mood: 'calm' },
    { cinematic: undefined, mood: 'calm' },
  ],
  [{ synonymInclusion: 'some' }, { synonymInclusion: 'some' }],
])('stored settings %j are used as %j', (stored, used) => {
  const settings: Record<string, unknown> = normalizeSettings(stored);
  // Comparing name and value as a pair makes a failure tell which field is wrong. A removed field
  // reads as undefined.
  for (const [name, value] of Object.entries(used)) expect([name, settings[name]]).toEqual([name, value]);
});

// Each row spoils one field of otherwise complete settings. A maximum of 9 lies within 7 to 50 but
// below the default minimum of 10.
test.each([
  [{}, ''],
  [{ keywordMin: 10.5 }, 'Minimum keywords must be between 7 and 50.'],
  [{ keywordMax: 9 }, 'Maximum keywords must be at least the minimum and no more than 50.'],
  [{ videoStills: 7 }, 'Choose a supported number of video stills.'],
  [{ synonymInclusion: undefined }, 'Choose low, medium, or high synonym inclusion.'],
  [{ keywordMix: 'all' }, 'Choose a keyword mix.'],
])('settings with %j: %s', (fields, problem) => {
  expect(validate({ ...normalizeSettings(), ...fields })).toBe(problem);
});

test('unusable presets of a stored list are left out', () => {
  const starters = createStarterAiPresets();
  const usable = { id: 'a', name: ` ${'x'.repeat(100)} `, settings: { keywordMin: 3 } };
  // After the usable preset come an empty entry, a blank name, missing settings and an id that is
  // a number.
  const list = [...starters, usable, null, { ...usable, name: ' ' }, { id: 'b', name: 'b' }, { ...usable, id: 7 }];
  expect(normalizePresets(list)).toEqual([
    ...starters,
    { id: 'a', name: 'x'.repeat(80), settings: normalizeSettings({ keywordMin: 7 }) },
  ]);
  expect(normalizePresets({ 0: usable })).toEqual([]);
});
