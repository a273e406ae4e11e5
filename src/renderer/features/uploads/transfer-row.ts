/*
 * Renders one running upload as a list row. The caller supplies the job together with its measured
 * speed and remaining time; the row adds the file's facts and, for transfers that report bytes, a
 * percentage and a progress bar. `progressOf` derives these numbers from the job alone.
 */
import type { ListedUploadJob } from '../../../shared/records/upload.ts';
import { ui } from '../../../shared/ui.ts';
import { formatDateAndTime } from '../../runtime/display-dates.ts';
import { element } from '../../runtime/elements.ts';
import type { Row } from '../../runtime/keyed-rows.ts';
import { createBuiltRow, facts, fileName, own } from './entry-row.ts';
import { folderOf, mediaName, uploadSize } from './entry-texts.ts';
import { STILL_ALLOWED } from './queue-entry.ts';
import type { TransferRate } from './transfer-rate.ts';

/** A file that is being sent, as the page has just measured it. */
export interface Transfer extends TransferRate {
  job: ListedUploadJob;
  /**
   * When false, the row adds the `STILL_ALLOWED` note to the facts.
   */
  metadataReady: boolean;
}

export function createTransferRow(): Row<Transfer> {
  return createBuiltRow(element('li', { className: 'upload-row' }), ({ job, metadataReady, speed, timeLeft }) => {
    const { filename, agency, sourcePath, startedAt } = job;
    const about = facts(
      own(agency),
      own(folderOf(sourcePath)),
      mediaName(job),
      uploadSize(job.fileSizeBytes),
      startedAt ? ui`Started ${formatDateAndTime(startedAt)}` : '',
      metadataReady ? '' : STILL_ALLOWED,
    );
    const name = [fileName(filename), element('p', { className: 'upload-notes' }, about)];
    // Browser uploads end here with a busy mark, so their speed and remaining time are not shown.
    if (job.uploadMethod === 'browser') return [...name, busyMark()];
    const { sent, total, percent } = progressOf(job);
    return [
      ...name,
      element('span', { className: 'upload-percent' }, `${percent}%`),
      element('span', { className: 'upload-bytes' }, `${uploadSize(sent) || '0.0 MB'} / ${uploadSize(total)}`),
      element('progress', { max: 100, value: percent, 'aria-label': ui`${filename} upload progress` }),
      element('b', { className: 'upload-speed' }, speed),
      element('span', { className: 'upload-eta' }, timeLeft),
    ];
  });
}

/**
 * An unknown size counts as 0 and yields 0 percent, which avoids a division by zero. 3 of 8 MB are
 * 37.5 percent, shown as 38.
 */
export function progressOf({ fileSizeBytes, bytesSent }: ListedUploadJob) {
  const total = fileSizeBytes ?? 0;
  // Capped at the file size, so the bar cannot pass 100 percent.
  const sent = Math.min(bytesSent ?? 0, total);
  return { total, sent, percent: total > 0 ? Math.round((sent * 100) / total) : 0 };
}

/** Agencies' web pages tell no progress. */
const busyMark = () =>
  element(
    'span',
    { className: 'upload-busy', role: 'status', 'aria-label': ui('Busy') },
    element('span', { className: 'spinner', 'aria-hidden': 'true' }),
    ui('Busy'),
  );
