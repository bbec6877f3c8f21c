export { saveGeneratedDocument } from './filing';
export { whereFiled } from './where-filed';
