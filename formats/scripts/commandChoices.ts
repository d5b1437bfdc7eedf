import type { TargetConfigs } from '../../config/target.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { listEntitiesAndViews } from '../../model/modelParts.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { getKind, listKinds, listTargetKinds, type KindChoice } from './kinds.ts';

// What the words of a command mean: a kind of script, and items of a model.

const outputTypeTable = {
  script: { kindKey: 'TargetScript', lack: 'forward engineering' },
  ddl: { kindKey: 'DdlScript', lack: 'forward to DDL' },
  jsonschema: { kindKey: 'JSON Schema', lack: 'forward to JSON Schema' },
  yamlschema: { kindKey: 'YAML Schema', lack: 'forward to YAML Schema' },
  jsondata: { kindKey: 'JSON Document', lack: 'forward to JSON Data' },
  yamldata: { kindKey: 'YAML Data', lack: 'forward to YAML Data' },
  dbt: { kindKey: 'dbt', lack: 'forward to dbt' },
  archimatemodel: { kindKey: 'ArchiMate', lack: 'forward to ArchiMate' },
  openexchange: { kindKey: 'ArchiMate', ownFormat: 'Open Exchange', lack: 'forward to Open Exchange' },
} as const;

interface OutputKind {
  readonly kindKey: string;
  readonly lack: string;
  /** The one of the kind's formats that the word itself means. */
  readonly ownFormat?: string;
}

export type OutputType = keyof typeof outputTypeTable;

/** Where a target has several kinds of its own, a format's word tells them apart. */
const kindsByFormat: Readonly<Record<string, readonly (readonly [format: string, kindKey: string])[]>> = {
  JSON: [
    ['', 'TargetScript'],
    ['confluent', 'confluentSchemaRegistry'],
  ],
  MONGODB: [
    ['', 'MongoDB Script'],
    ['mongoose', 'Mongoose Schema'],
  ],
  COUCHBASE: [
    ['', 'Ottoman'],
    ['ottoman', 'Ottoman'],
    ['n1ql', 'Couchbase Script'],
  ],
};

/** The format comes back where it is still to be looked for in the kind. */
export const getForwardScriptType = (
  target: TargetConfigs,
  outputType: OutputType,
  format = '',
): { readonly kindKey: string; readonly format?: string } => {
  const { kindKey: usual, lack, ownFormat }: OutputKind = outputTypeTable[outputType];
  const own = outputType === 'script' ? new Map(kindsByFormat[target.target.link]) : undefined;
  const isNamed = (key: string): boolean => own !== undefined && key.toLowerCase() === format.toLowerCase();
  const named = own?.get(format.toLowerCase()) ?? listTargetKinds(target).find(isNamed);
  const first = own && listTargetKinds(target).find((key) => key !== 'DdlScript');
  const kindKey = named ?? own?.get('') ?? first ?? usual;
  if (!listKinds(target).includes(kindKey))
    throw new Error(`${target.target.name} does not support ${lack}. Possible: ${listPossible(target).join(', ')}`);
  if (outputType === 'ddl' && listDdlFormats(target).includes(format)) return { kindKey: 'TargetScript', format };

  if (ownFormat) return { kindKey, format: ownFormat };

  return named || !format ? { kindKey } : { kindKey, format };
};

/** The options with which a command gets something of the target. */
const listPossible = (target: TargetConfigs): readonly string[] => {
  const kinds = listKinds(target);
  const formats = (kindsByFormat[target.target.link] ?? []).filter(([word, key]) => word && kinds.includes(key));
  const types = Object.entries(outputTypeTable).filter(
    ([word, { kindKey }]) => word !== 'script' && kinds.includes(kindKey),
  );
  return [...formats.map(([word]) => `--format=${word}`), ...types.map(([word]) => `--outputType=${word}`)];
};

/** All that `getForwardScriptType` would have taken as a format. */
export const listFormatWords = (choice: KindChoice, outputType: OutputType): readonly string[] => {
  const { target } = choice;
  if (outputType === 'ddl') return listDdlFormats(target);

  const ofKinds = outputType === 'script' ? (kindsByFormat[target.target.link] ?? []) : [];
  return [
    ...ofKinds.map(([word]) => word).filter(Boolean),
    ...(getKind(choice).options ?? []).map(({ keyword }) => keyword),
  ];
};

/** The dialects that a plugin offers as formats of its own script. */
const listDdlFormats = ({ forwardEngineeringJSON }: TargetConfigs): readonly string[] =>
  forwardEngineeringJSON?.['TargetScript']?.options?.flatMap(({ type, keyword }) => (type === 'ddl' ? keyword : [])) ??
  [];

export interface NamedSelection {
  readonly ids: ReadonlySet<Id>;
  /** What the model doesn't have, as it was typed. */
  readonly missing: readonly string[];
}

/**
 * By the name of a container the names in it, exactly as they are written; none for all of it. A name that stands alone
 * and is no container's is that of an entity, a view or an edge, in any case.
 */
export const selectByNames = (
  model: Model,
  selectedObjects: Readonly<Record<string, readonly string[]>>,
  { includeChildren = false } = {},
): NamedSelection => {
  const items = listEntitiesAndViews(model);
  const byContainer = Map.groupBy(items, ({ bucketId }) => bucketId);
  const containers = Map.groupBy(model.buckets ?? [], ({ name }) => name);
  const byName = Map.groupBy([...items, ...(model.relationships ?? [])], (item) => getName(item).toLowerCase());
  const ids = new Set<Id>();
  const missing: string[] = [];
  const take = (found: readonly { readonly id: Id }[] = [], typed: string): void => {
    if (found.length === 0) missing.push(typed);
    for (const { id } of found) ids.add(id);
  };

  for (const [name, names] of Object.entries(selectedObjects)) {
    const own = containers.get(name) ?? [];
    const inside = own.flatMap(({ id }) => byContainer.get(id) ?? []);
    const insideByName = Map.groupBy(inside, (item) => withoutViewMark(getName(item)));
    if (names.length === 0) take(own.length > 0 ? [...own, ...inside] : byName.get(name.toLowerCase()), name);
    for (const each of names) take(insideByName.get(withoutViewMark(each)), `${name}:${each}`);
  }

  const children = includeChildren ? model.collections?.filter((each) => ids.has(each.parentCollection ?? '')) : [];
  return { ids: new Set([...ids, ...(children ?? []).map(({ id }) => id)]), missing };
};

const withoutViewMark = (name: string): string => name.replace(/\s\(v\)$/, '');
