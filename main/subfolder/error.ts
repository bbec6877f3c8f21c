import { Refusal } from '#shared/refusal';

export class SubFolderError extends Refusal {}
