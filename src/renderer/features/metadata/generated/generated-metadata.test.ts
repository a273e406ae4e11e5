/*
 * Runs `mergeGenerated` on small hand-made records and answers, then compares the merged metadata
 * and, for videos, the fields reported as not inferred. The early cases cover keywords, video
 * choices and Getty-only runs. The last group reaches through the same call into the merge of
 * dictionary selections, with its limit, exclusions and rejections.
 */
import { describe, expect, it, vi } from 'vitest';
import type { AssetMetadata, AssetRecord } from '../../../../shared/records/asset.ts';
import { type GenerationResult, mergeGenerated } from './generated-metadata.ts';

const video = (metadata: AssetMetadata = {}) => ({ name: 'a.mov', isVideo: true, metadata }) as AssetRecord;
/**
 * The default id 7 passes as a usable dictionary id; an explicit null stays null, because defaults
 * replace only undefined.
 */
const selection = (keyword: string, dictionaryKeywordId: unknown = 7) => ({ keyword, dictionaryKeywordId });
const getty = (...gettyKeywordMappings: unknown[]) => ({ gettyOnly: true, gettyKeywordMappings });

it('keeps the place of a keyword that comes first and the spelling that comes last', () => {
  expect(mergeGenerated(video(), { keywords: ['Sky', ' tree', '', 'SKY'] }).metadata.keywords).toEqual(['SKY', 'tree']);
});

describe('video fields', () => {
  const stored = { shotSpeed: 'Real Time', movement: 'Pan' };
  // "time-lapse" and "Time Lapse" both fold to "timelapse", so they match. Null or an empty text
  // keeps the stored value and is reported; "drone shot" folds to "droneshot", matches no choice
  // and is not reported. The Getty-only row names no generated fields, so its movement is passed
  // over.
  const cases: [GenerationResult, AssetMetadata, string[]][] = [
    [{ shot_speed: 'time-lapse', movement: null }, { shotSpeed: 'Time Lapse', movement: 'Pan' }, ['movement']],
    [{ cameraMovement: 'HANDHELD', shotSpeed: '' }, { shotSpeed: 'Real Time', movement: 'Hand Held' }, ['shotSpeed']],
    [{ movement: 'drone shot' }, stored, []],
    [{ movement: 'Arc', gettyOnly: true }, stored, []],
  ];
  it.each(cases)('%j', (result, expected, notInferred) => {
    vi.spyOn(console, 'warn').mockImplementation(() => {});
    const merged = mergeGenerated(video(stored), result);
    expect(merged.metadata).toMatchObject(expected);
    expect(merged.notInferred).toEqual(notInferred);
  });
});

it('takes the texts of a Getty-only run as they were sent, and only the fields that it filled', () => {
  const metadata = { title: 'Old', category: 'Nature', keywords: ['a'] };
  const answer = { gettyOnly: true, generatedFields: [], title: ' Sent ', keywords: ['b', 'B'], categories: ['Arts'] };
  expect(mergeGenerated(video(metadata), answer).metadata).toMatchObject({
    title: ' Sent ',
    category: 'Nature',
    keywords: ['b', 'B'],
  });
});

describe('selections from the Getty dictionary', () => {
  const byAi = { source: '', keyword: 'Fog', origin: 'automatic', selectionMethod: 'openai-dictionary' };
  const manual = { source: '', keyword: 'fog', origin: 'manual' };

  // The answer selects "Sea" in each row. The text "{" is not valid JSON and must be skipped
  // without stopping the rejection after it from counting.
  it.each([
    ['replace earlier ones', { gettyKeywords: ['Fog'], gettyKeywordMappings: [byAi] }, ['Sea']],
    [
      'leave what another source chose too',
      { gettyKeywords: ['Fog'], gettyKeywordMappings: [byAi, manual] },
      ['Fog', 'Sea'],
    ],
    ['respect exclusions', { gettyKeywordExclusions: ['SEA'] }, []],
    ['respect rejections of any source', { gettyKeywordRejections: ['{', '["ocean","sea"]'] }, []],
  ])('%s', (_, metadata, expected) => {
    expect(mergeGenerated(video(metadata), getty(selection('Sea'))).metadata.gettyKeywords).toEqual(expected);
  });

  it('stop at 50, and skip what the dictionary cannot name', () => {
    // With 48 keywords present, "a" and "b" fill the list to 50 and "c" is left out; the four
    // unusable ids must not use up a place.
    const gettyKeywords = Array.from({ length: 48 }, (_, number) => `word ${number}`);
    const unnamed = [0, 1.5, '7', null].map((id, place) => selection(`bad ${place}`, id));
    const { metadata } = mergeGenerated(
      video({ gettyKeywords }),
      getty(...unnamed, ...['a', 'b', 'c'].map((word) => selection(word))),
    );
    expect(metadata.gettyKeywords?.slice(48)).toEqual(['a', 'b']);
  });
});
