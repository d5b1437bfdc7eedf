import { listReConfigs } from '../../config/connections/reverseEngineering.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { CloudEntry } from '../databases/service.ts';

/** The extensions of files that the application reads itself. A plugin for one of them comes first. */
const ownEndings = ['json', 'ndjson', 'jsonl', 'avsc', 'avro', 'parquet'];

export const getEnding = (name: string): string => /\.([^./]+)$/.exec(name)?.[1]?.toLowerCase() ?? '';

export const listPluginEndings = (target: TargetConfigs): readonly string[] =>
  listReConfigs(target, 'file').flatMap(({ extensions = [] }) => extensions.map((each) => each.toLowerCase()));

/** The kind of a registry's schema isn't known before it is loaded. */
export const isReadable = (target: TargetConfigs, { kind, name }: CloudEntry): boolean =>
  kind !== 'file' || [...listPluginEndings(target), ...ownEndings].includes(getEnding(name));

/** If no files are named: a target with its own format only gets those. */
export const isOfTarget = (target: TargetConfigs, entry: CloudEntry): boolean => {
  const endings = listPluginEndings(target);
  return entry.kind === 'file' && endings.length > 0
    ? endings.includes(getEnding(entry.name))
    : isReadable(target, entry);
};
