/*
 * Parses the text of a YAML file and hands the value to `readContent`, with progress reports
 * before and after parsing.
 */
import { getText } from '../../config/texts/getText.ts';
import type { Reader } from '../importing/reader.ts';
import { createReadFailure } from '../importing/readFailure.ts';
import { parseYaml } from './parseYaml.ts';
import { readContent } from './readContent.ts';

/** A schema written in YAML, a document, or a stream of documents. */
export const readYaml: Reader = async (request) => {
  const { file, target, report } = request;
  const title = getText(target, 'MODAL_WINDOW___ERROR_READING_YAML_DATA_SIN');

  report(getText(target, 'YAML_RE_LOG___START_PARSING_YAML'));
  const parsed = parseYaml(await file.readText());
  // A syntax fault carries its place, so the failure can point into the text.
  if ('fault' in parsed) throw createReadFailure(parsed.fault, { title, place: parsed.place });
  // Null passes this test and goes on to `readContent`.
  if (parsed.value === undefined) throw createReadFailure(getText(target, 'READING___EMPTY_FILE'), { title });

  report(getText(target, 'YAML_RE_LOG___YAML_PARSED'));
  return readContent(request, parsed.value);
};
