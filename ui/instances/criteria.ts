import { tryParseJson } from '../../common/parseJson.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { isRecord } from '../../model/objects.ts';

/** What narrows or orders a sample is an object, or nothing: in JSON, and for MongoDB also as its shell has it. */
export const isCriteria = ({ target }: TargetConfigs, text = ''): boolean => {
  const written = text.trim() || '{}';
  return isRecord(tryParseJson(target.link === 'MONGODB' ? toOutline(written) : written));
};

/** `{at: {$gt: ISODate("2026-01-01")}}` as JSON of the same shape. The service reads what it says. */
const toOutline = (written: string): string =>
  written
    .replace(/"(?:\\.|[^"\\])*"|'(?:\\.|[^'\\])*'/gs, '""')
    .replace(/\/(?:\\.|[^/\\\n])+\/\w*|(?:new )?\w+\([^()]*\)/g, '0')
    .replace(/([{,]\s*)[\w$]+(?=\s*:)/g, '$1""')
    .replace(/,(?=\s*[}\]])/g, '');
