import { readFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import type { Content } from './writeWholeFile.ts';

/**
 * Scripts, documents and workbooks are often called like their model, and may end like its file. Writing one there
 * would destroy the model. Throws unless the new content is a model, too.
 */
export const refuseToReplaceModel = async (path: string, content: Content): Promise<void> => {
  if (isModelContent(content)) return;
  const present = await readFile(path).catch(() => '');
  if (isModel(present)) throw createRefusal(path);
};

/** Throws if moving a file there would replace a model. */
export const refuseToMoveOntoModel = (from: string, to: string): void => {
  if (isModel(readFileSync(to)) && !isModel(readFileSync(from))) throw createRefusal(to);
};

const createRefusal = (path: string): Error =>
  new Error(`This file holds a model, and only a model may take its place. Choose another name or folder: ${path}`);

const isModel = (text: string | Buffer): boolean =>
  text.includes('"persistenceSchemaVersion"') && text.includes('"dbVendor"');

const isModelContent = (content: Content): boolean => {
  if (typeof content === 'string') return isModel(content);
  if (content instanceof Uint8Array)
    return isModel(Buffer.from(content.buffer, content.byteOffset, content.byteLength));
  // Models that this application writes in chunks can be recognised by the first one.
  return Array.isArray(content) && isModel(String(content[0]));
};
