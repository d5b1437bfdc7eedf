import { listReConfigs } from '../../config/connections/reverseEngineering.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { CloudEntry } from '../databases/service.ts';

/** What the application reads by itself. A plugin that names one of these endings comes first. */
const ownEndings = ['json', 'ndjson', 'jsonl', 'avsc', 'avro', 'parquet'];

export const getEnding = (name: string): string => /\.([^./]+)$/.exec(name)?.[1]?.toLowerCase() ?? '';

export const listPluginEndings = (target: TargetConfigs): readonly string[] =>
  listReConfigs(target, 'file').flatMap(({ extensions = [] }) => extensions.map((each) => each.toLowerCase()));

/** Of what kind a registry's schema is shows only when it is fetched. */
export const isReadable = (target: TargetConfigs, { kind, name }: CloudEntry): boolean =>
  kind !== 'file' || [...listPluginEndings(target), ...ownEndings].includes(getEnding(name));

/** Where nobody names files: a target with a format of its own gets only that. */
export const isOfTarget = (target: TargetConfigs, entry: CloudEntry): boolean => {
  const endings = listPluginEndings(target);
  return entry.kind === 'file' && endings.length > 0
    ? endings.includes(getEnding(entry.name))
    : isReadable(target, entry);
};
