import { hashFile } from '../../../platform/hash-file.ts';
import { answerQuestions } from '../../../platform/worker-script.ts';

answerQuestions((path: string) => hashFile(path));
