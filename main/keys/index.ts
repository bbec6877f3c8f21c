export * from './config';
export * from './keys';
export * from './update';
