/*
 * Answers drawing questions in a process of its own: the fingerprint when no output is given,
 * otherwise the written preview's path.
 */
import { answerQuestions } from '../../platform/worker-script.ts';
import { pictureFingerprint } from '../assets/duplicates/picture-fingerprint.ts';
import { createSvgPreview } from './image-preview.ts';
import type { SvgQuestion } from './svg-drawing.ts';

answerQuestions<SvgQuestion, string>(async ({ path, output }) => {
  if (!output) return pictureFingerprint(path);
  await createSvgPreview(path, output.path, output.maxPixels);
  return output.path;
});
