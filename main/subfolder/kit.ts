import type { Payload } from '#shared/ipc/contract';
import type { KitResult } from '#shared/subfolder/replies';
import { nowTime, todayIso } from '#shared/time';
import type { BlobStore } from '../blobs/store';
import type { Db } from '../db/sql';
import { incompleteReason } from '../documents';
import { type PrintEngine, placeToSave } from '../print';
import { emergencyKitData } from './kit-page';
import { kitPrintRecorder } from './kit-prints';

type KitRequest = Payload<'sub:print-kit'> & { askWhereToSave: () => Promise<string | undefined> };

/** Prints or saves the kit. Only a complete print is recorded: a saved file does not replace the copy on the shelf. */
export async function buildEmergencyKit(
  db: Db,
  blobs: BlobStore | undefined,
  engine: Pick<PrintEngine, 'renderAndDeliver'>,
  request: KitRequest,
): Promise<KitResult> {
  const { sectionId, yearId, targetDate = todayIso(), destination: kind = 'print' } = request;
  const at = request.at ?? nowTime();
  const scope = { sectionId, yearId, targetDate };
  const record = kitPrintRecorder(db, scope);
  const { payload, params } = emergencyKitData(db, { ...scope, at }, blobs);
  const { attendanceFinalized } = params;
  const savePath = kind === 'save' ? await placeToSave(request.savePath, request.askWhereToSave) : undefined;
  if (kind === 'save' && !savePath) {
    const failureReason = 'you closed the save box.';
    return { bytes: 0, stripped: [], attendanceFinalized, at, printed: false, savedTo: null, failureReason };
  }

  const { result, delivery } = await engine.renderAndDeliver(
    { templateId: 'emergency-kit', payload, params: { ...params } },
    { kind, savePath },
  );
  const arrived = delivery.printed || delivery.savedTo !== null;
  const failureReason = arrived ? incompleteReason(result, 'The emergency kit') : delivery.failureReason;
  const whole = arrived && failureReason === null;
  const printed = whole && delivery.printed;
  if (printed) record(attendanceFinalized);
  return {
    bytes: result.pdf.length,
    stripped: result.stripped,
    attendanceFinalized,
    at,
    printed,
    savedTo: whole ? delivery.savedTo : null,
    failureReason,
  };
}
