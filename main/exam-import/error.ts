import { Refusal } from '#shared/refusal';

export class ExamImportRefused extends Refusal {}
