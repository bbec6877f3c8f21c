import { Refusal } from '#shared/refusal';

export class BatchError extends Refusal {}

export class CommentError extends Refusal {}

export class StudentNotOnFile extends Refusal {}
