import { setFlagsFromString } from 'node:v8';

/**
 * For commands that keep most of the objects that they create, as an import and a document do. More room for young
 * objects doesn't save them any garbage collection: the objects are only copied through memory that is new to the
 * process, which costs a tenth of its time.
 */
export const limitYoungMemory = (): void => setFlagsFromString('--semi-space-growth-factor=1');
