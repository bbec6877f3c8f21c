import { Refusal } from '#shared/refusal';

export class FilesError extends Refusal {}
