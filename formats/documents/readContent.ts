/*
 * Passes content that is already loaded to `readDocuments`, and returns its result.
 */
import type { ReadRequest, ReadResult } from '../importing/reader.ts';
import { readDocuments } from './readDocuments.ts';

export const readContent = async (request: ReadRequest, content: unknown): Promise<ReadResult> =>
  readDocuments(request, content);
