import { getSnippet } from '../../config/registry/snippets.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field, ReferenceType, TreeItem } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { isStructureType } from '../fieldTypes/fieldTypes.ts';
import { canHaveType } from '../fieldTypes/nesting.ts';

/** A definition with the ids and the names that lead to it from the searched list. */
export interface DefinitionWithPath {
  readonly item: Field;
  readonly path: IdPath;
  readonly refNames: readonly string[];
}

/** The beginning of a reference's `$ref`. */
export const getDefinitionPrefixByReferenceType = (refType: ReferenceType): string => prefixes[refType];

const prefixes: Readonly<Record<ReferenceType, string>> = {
  internal: '#',
  model: '#model',
  external: '#external',
  vodaravo: '#external',
  collectionReference: '#collection',
};

/** The text that names a definition: "#model/definitions/address". */
export const createRefText = (refType: ReferenceType, names: readonly (string | number)[]): string =>
  [prefixes[refType], 'definitions', ...names].join('/');

/** All definitions that hold data, inside of structures too. */
export const getNonStructureDefinitionsWithPath = (
  definitions: readonly Field[] | undefined,
): readonly DefinitionWithPath[] => listDefinitions(definitions).filter(({ item }) => !isStructureType(item));

/**
 * Finds the item that takes a new definition. Some targets sort definitions into structures; in all others they stand
 * in the block itself.
 */
export const findReceivingDefinition = (
  target: TargetConfigs,
  model: Model,
  type: string,
): { readonly item: TreeItem | undefined; readonly path: IdPath } => {
  const { definitions } = model;
  const path = [model.id, definitions?.id ?? ''];
  const hasStructures = getSnippet(target, 'definitions').properties !== undefined;
  const found = hasStructures
    ? findParentDefinitionForTypeWithPath({ target, model, definitions: definitions?.properties, type, path })
    : undefined;

  return found ?? { item: undefined, path };
};

/** The first structure that may hold a definition of the type. */
const findParentDefinitionForTypeWithPath = ({
  target,
  model,
  definitions,
  type,
  path,
}: {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly definitions: readonly Field[] | undefined;
  readonly type: string;
  /** The ids that lead to the definitions. */
  readonly path: IdPath;
}): DefinitionWithPath | undefined => {
  const found = listDefinitions(definitions).find(
    ({ item, path: below }) => isStructureType(item) && canHaveType({ target, model, path: [...path, ...below], type }),
  );

  return found && { ...found, path: [...path, ...found.path] };
};

const listDefinitions = (
  definitions: readonly Field[] | undefined,
  above: Omit<DefinitionWithPath, 'item'> = { path: [], refNames: [] },
): readonly DefinitionWithPath[] =>
  (definitions ?? []).flatMap((item) => {
    const name = item.name || item.code || '';
    const found = { item, path: [...above.path, item.id], refNames: [...above.refNames, name] };

    return isStructureType(item) ? [found, ...listDefinitions(item.properties, found)] : [found];
  });
