import { setFlagsFromString } from 'node:v8';

/**
 * For a command that keeps much of what it makes, as an import and a document do. More room for young records spares it
 * no clearing up: they are only copied through memory that is new to the process, which costs a tenth of its time.
 */
export const keepYoungMemorySmall = (): void => setFlagsFromString('--semi-space-growth-factor=1');
