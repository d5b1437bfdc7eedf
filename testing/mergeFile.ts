import type { TargetConfigs } from '../config/target.ts';
import { readJson } from '../formats/documents/readFile.ts';
import type { ReadFile } from '../formats/importing/channels.ts';
import { getFileParts } from '../formats/importing/fileParts.ts';
import { importParts } from '../formats/importing/importParts.ts';
import type { Model } from '../model/model.ts';
import { readText } from './readText.ts';

/** Merges a file into a model, and returns the result. */
export const mergeFile = async (target: TargetConfigs, model: Model, read: ReadFile): Promise<Model> => {
  const files = [getFileParts(target, model, read)];
  return (await importParts({ target, model, files, choose: async () => 'merge' })).model;
};

/** Merges `order.json`, which contains documents or a schema, and returns also what the import tells. */
export const readOrder = async (target: TargetConfigs, model: Model, content: object) => {
  const path = 'order.json';
  const result = await readText(readJson, { text: JSON.stringify(content), target, path });
  const files = [getFileParts(target, model, { path, format: 'json', result })];
  return importParts({ target, model, files, choose: async () => 'merge' });
};

export const mergeOrder = async (target: TargetConfigs, model: Model, content: object): Promise<Model> =>
  (await readOrder(target, model, content)).model;
