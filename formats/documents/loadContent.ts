import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import { createReadFailure, type Place } from '../reading/readFailure.ts';
import { readLines, type SourceFile } from '../reading/sourceFile.ts';
import { parseJson } from './parseJson.ts';

export type Notation = 'json' | 'yaml';

/** The extension decides, if it is one of the known ones. */
export const getNotation = ({ name }: SourceFile, otherwise: Notation): Notation =>
  /\.ya?ml$/i.test(name) ? 'yaml' : /\.(nd)?json[lc]?$/i.test(name) ? 'json' : otherwise;

/** All of a JSON or YAML file as data. */
export const loadContent = async (target: TargetConfigs, file: SourceFile, notation: Notation): Promise<unknown> => {
  const text = await file.readText();
  const parse = notation === 'yaml' ? (await import('./parseYaml.ts')).parseYaml : parseJson;
  const parsed = text.trim() === '' ? { value: undefined } : parse(text);
  if ('fault' in parsed) throw createParseFailure(target, { ...parsed, type: notation.toUpperCase() });
  if (parsed.value === undefined) throw createReadFailure(getTargetText(target, 'READING___EMPTY_FILE'));

  return parsed.value;
};

export const createParseFailure = (
  target: TargetConfigs,
  { fault, place, type }: { readonly fault: string; readonly place: Place; readonly type: string },
): Error => {
  const key = type === 'YAML' ? 'MODAL_WINDOW___ERROR_READING_YAML_DATA_SIN' : 'MODAL_WINDOW___ERROR_PARSING_JSON_DOC';
  const message = `${getTargetText(target, 'MODAL_WINDOW___INVALID_JSON_FILE', { type })}: ${fault}`;

  return createReadFailure(message, { title: getTargetText(target, key), place });
};

/**
 * Exports with one document per line are often called ".json". They have a whole object in the first line, and another
 * one after it.
 */
export const hasDocumentsInLines = async (file: SourceFile): Promise<boolean> => {
  let first: string | undefined;
  for await (const lines of readLines(file)) {
    for (const line of lines.filter(isFilled)) {
      if (!line.trimStart().startsWith('{')) return false;
      if (first !== undefined) return 'value' in parseJson(first);
      first = line;
    }
  }
  return false;
};

export const isFilled = (line: string): boolean => /\S/.test(line);
