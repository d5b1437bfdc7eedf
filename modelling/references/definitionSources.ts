import { checkFeature } from '../../config/features/features.ts';
import { getSnippet } from '../../config/registry/snippets.ts';
import type { SnippetField, TargetConfigs } from '../../config/target.ts';
import type { Definition, Field, TreeItem } from '../../model/field.ts';
import type { Id, IdMap, IdPath } from '../../model/ids.ts';
import { changeById } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { isStructureType } from '../fieldTypes/fieldTypes.ts';

/** Some targets give definitions a fixed structure with a place for new ones, which is marked as source. */
export const isSource = ({
  quorvelanMeta,
  source,
}: Pick<TreeItem, 'quorvelanMeta'> & { readonly source?: unknown }): boolean =>
  quorvelanMeta?.source === true || source === true;

/** The definitions in the marked places. All definitions where the target has no such place. */
export const findSourceDefinitions = (target: TargetConfigs, definitions: readonly Field[]): readonly Field[] => {
  const template = getSnippet(target, 'definitions').properties;
  if (!template) return definitions;

  const sources = findSources(template, definitions);
  const counted = checkFeature(target, 'definitionSources.multipleSources') ? sources : sources.slice(0, 1);
  return counted.flatMap((trail) => trail.at(-1)?.properties ?? []);
};

/** The structure that takes new definitions. Undefined unless all definitions are structures. */
export const findSourceStructure = (definitions: readonly Field[]): Field | undefined =>
  definitions.every(isStructureType) ? definitions.find(isSource) : undefined;

/** The ids that lead to the place for new definitions. Empty when there is none. */
export const findSourcePath = (template: readonly SnippetField[], definitions: readonly Field[] | undefined): IdPath =>
  findSources(template, definitions)[0]?.map(({ id }) => id) ?? [];

/** The marked structures, each with the path that leads to it. */
const findSources = (
  template: readonly SnippetField[] = [],
  definitions: readonly Field[] = [],
): readonly (readonly Field[])[] =>
  template.flatMap(({ name, properties }) => {
    const definition = definitions.find((candidate) => candidate.name === name);
    if (!definition) return [];
    return isSource(definition)
      ? [[definition]]
      : findSources(properties, definition.properties).map((below) => [definition, ...below]);
  });

/** Adds new definitions at the place that the target has for them. */
export const insertDefinitionToSource = (
  target: TargetConfigs,
  definitions: readonly Field[],
  added: readonly Field[],
): readonly Field[] => {
  const path = findSourcePath(getSnippet(target, 'definitions').properties ?? [], definitions);

  return insertBelow(definitions, path, added);
};

const insertBelow = (definitions: readonly Field[], [id, ...rest]: IdPath, added: readonly Field[]): readonly Field[] =>
  id === undefined
    ? [...definitions, ...added]
    : changeById(definitions, id, (definition) => ({
        ...definition,
        properties: insertBelow(definition.properties ?? [], rest, added),
      }));

/**
 * Merges definitions from elsewhere into those of the model. Definitions with the same name are the same: the model's
 * stay as they are, and structures take in what they lack.
 */
export const mergeDefinitions = (
  existing: readonly Definition[],
  incoming: readonly Definition[],
): readonly Definition[] => {
  const byName = new Map(incoming.map((definition) => [definition.name, definition]));
  const names = new Set(existing.map(({ name }) => name));
  const merged = existing.map((definition) => {
    const partner = byName.get(definition.name);
    return partner?.properties && isStructureType(definition)
      ? { ...definition, properties: mergeDefinitions(definition.properties ?? [], partner.properties) }
      : definition;
  });

  return [...merged, ...incoming.filter(({ name }) => !names.has(name))];
};

/** From the structures of another model's definitions to those with the same names here. */
export const getStructureDefinitionsIdMap = (model: Model, other: Model): IdMap => {
  const idMap: Record<Id, Id> = {};
  const addPairs = (own: readonly Field[] = [], others: readonly Field[] = []): void => {
    for (const definition of others.filter(isStructureType)) {
      const partner = own.find(({ name }) => name === definition.name);
      if (!partner) continue;
      idMap[definition.id] = partner.id;
      addPairs(partner.properties, definition.properties);
    }
  };
  addPairs(model.definitions?.properties, other.definitions?.properties);

  return idMap;
};
