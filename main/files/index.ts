export { saveGeneratedDocument } from './filing';
export { releaseUnfiled } from './unfiled';
export { whereFiled } from './where-filed';
