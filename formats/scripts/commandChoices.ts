import type { TargetConfigs } from '../../config/target.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { listTrees } from '../../model/modelParts.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { getKind, listKinds, listTargetKinds, type KindChoice } from './kinds.ts';
import { scriptKinds, type OutputType } from './kindTable.ts';

// Resolves the words of a command: a kind of script, and items of a model.

interface KindOfWord extends OutputType {
  readonly kindKey: string;
}

const ownScript: KindOfWord = { word: 'script', kindKey: 'TargetScript', lack: 'forward engineering' };

const kindsOfWords: readonly KindOfWord[] = [
  ownScript,
  ...Object.entries(scriptKinds).flatMap(([kindKey, { outputTypes = [] }]) =>
    outputTypes.map((outputType) => ({ ...outputType, kindKey })),
  ),
];

/** Returns the format if it still has to be found in the kind. */
export const getForwardScriptType = (
  target: TargetConfigs,
  outputType: string,
  format = '',
): { readonly kindKey: string; readonly format?: string } => {
  const asked = kindsOfWords.find(({ word }) => word === outputType);
  if (!asked) throw new Error(`Nothing is called "${outputType}" after --outputType`);
  const own = asked === ownScript ? listTargetKinds(target) : [];
  const isNamed = (key: string): boolean =>
    [key, scriptKinds[key]?.formatWord].some((word) => word?.toLowerCase() === format.toLowerCase());
  const named = own.find(isNamed);
  const kindKey = named ?? own.find((key) => scriptKinds[key]?.isUsual) ?? asked.kindKey;
  if (!listKinds(target).includes(kindKey))
    throw new Error(
      `${target.target.name} does not support ${asked.lack}. Possible: ${listPossible(target).join(', ')}`,
    );
  if (outputType === 'ddl' && listDdlFormats(target).includes(format)) return { kindKey: 'TargetScript', format };

  if (asked.format) return { kindKey, format: asked.format };

  return named || !format ? { kindKey } : { kindKey, format };
};

/** The words that select something of the target in a command. */
const listPossible = (target: TargetConfigs): readonly string[] => {
  const kinds = listKinds(target);
  const types = kindsOfWords.filter((each) => each !== ownScript && kinds.includes(each.kindKey));
  return [
    ...listFormatWordsOfKinds(target).map((word) => `--format=${word}`),
    ...types.map(({ word }) => `--outputType=${word}`),
  ];
};

/** The words that select one of several kinds of scripts for the database. */
const listFormatWordsOfKinds = (target: TargetConfigs): readonly string[] =>
  listTargetKinds(target).flatMap((key) => scriptKinds[key]?.formatWord ?? []);

/** All words that `getForwardScriptType` accepts as a format. */
export const listFormatWords = (choice: KindChoice, outputType: string): readonly string[] => {
  const { target } = choice;
  if (outputType === 'ddl') return listDdlFormats(target);

  return [
    ...(outputType === ownScript.word ? listFormatWordsOfKinds(target) : []),
    ...(getKind(choice).options ?? []).map(({ keyword }) => keyword),
  ];
};

/** The dialects that a plugin offers as formats of its own script. */
const listDdlFormats = ({ forwardEngineeringJSON }: TargetConfigs): readonly string[] =>
  forwardEngineeringJSON?.['TargetScript']?.options?.flatMap(({ type, keyword }) => (type === 'ddl' ? keyword : [])) ??
  [];

export interface NamedSelection {
  readonly ids: ReadonlySet<Id>;
  /** Names that aren't in the model, as they were typed. */
  readonly missing: readonly string[];
}

/**
 * Finds objects by names. The name of a container comes with names in it, exactly as they are written, or with none for
 * the whole container. A single name that isn't a container's belongs to an entity, a view or an edge, in any case.
 */
export const selectByNames = (
  model: Model,
  selectedObjects: Readonly<Record<string, readonly string[]>>,
  { includeChildren = false } = {},
): NamedSelection => {
  const items = listTrees(model);
  const byContainer = Map.groupBy(items, ({ bucketId }) => bucketId);
  const containers = Map.groupBy(model.buckets ?? [], ({ name }) => name);
  const byName = Map.groupBy([...items, ...(model.relationships ?? [])], (item) => getName(item).toLowerCase());
  const ids = new Set<Id>();
  const missing: string[] = [];
  const addFound = (found: readonly { readonly id: Id }[] = [], typed: string): void => {
    if (found.length === 0) missing.push(typed);
    for (const { id } of found) ids.add(id);
  };

  for (const [name, names] of Object.entries(selectedObjects)) {
    const own = containers.get(name) ?? [];
    const inside = own.flatMap(({ id }) => byContainer.get(id) ?? []);
    const insideByName = Map.groupBy(inside, (item) => withoutViewMark(getName(item)));
    if (names.length === 0) addFound(own.length > 0 ? [...own, ...inside] : byName.get(name.toLowerCase()), name);
    for (const each of names) addFound(insideByName.get(withoutViewMark(each)), `${name}:${each}`);
  }

  const children = includeChildren ? model.collections?.filter((each) => ids.has(each.parentCollection ?? '')) : [];
  return { ids: new Set([...ids, ...(children ?? []).map(({ id }) => id)]), missing };
};

const withoutViewMark = (name: string): string => name.replace(/\s\(v\)$/, '');
