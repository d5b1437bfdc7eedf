/*
 * Runs the import for a single file and answers its question with merge. The file is either read
 * already or made from an object; two of the functions return the whole result, the other two just
 * its model.
 */
import type { TargetConfigs } from '../config/target.ts';
import { readJson } from '../formats/documents/readFile.ts';
import type { ReadFile } from '../formats/importing/channels.ts';
import { getFileParts } from '../formats/importing/fileParts.ts';
import { importParts } from '../formats/importing/importParts.ts';
import type { Model } from '../model/model.ts';
import { readText } from './readText.ts';

/** Merges a file into a model, and returns also what the import tells. */
export const importFile = (target: TargetConfigs, model: Model, read: ReadFile) =>
  importParts({ target, model, files: [getFileParts(target, model, read)], choose: async () => 'merge' });

export const mergeFile = async (...file: Parameters<typeof importFile>): Promise<Model> =>
  (await importFile(...file)).model;

/** The same for `order.json`, which contains documents or a schema. */
export const readOrder = async (target: TargetConfigs, model: Model, content: object) => {
  const path = 'order.json';
  // The content takes the way through text and the JSON reader, so what JSON can't hold, such as
  // undefined properties, is lost before the import.
  const result = await readText(readJson, { text: JSON.stringify(content), target, path });
  return importFile(target, model, { path, format: 'json', result });
};

export const mergeOrder = async (...order: Parameters<typeof readOrder>): Promise<Model> =>
  (await readOrder(...order)).model;
