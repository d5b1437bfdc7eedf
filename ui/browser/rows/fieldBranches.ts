import { memoize, memoizeWith } from '../../../common/memoize.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Definitions, Field, TreeItem } from '../../../model/field.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { isSamePath } from '../../../modelling/itemPaths.ts';
import { isInPrimaryKey } from '../../../modelling/keys/keyMarks.ts';
import { getFieldHolder } from '../../../modelling/references/chains.ts';
import { isReference } from '../../../modelling/navigation.ts';
import { resolveEntityReferenceDiff, withOwnDefinitionsOf } from '../../../modelling/references/polyglot.ts';
import { getUnfoldingDepth } from '../../../modelling/references/unfoldingDepth.ts';
import { measureItem } from '../../../modelling/labels/measureItem.ts';
import type { Branch, KeptBranches } from './growRows.ts';
import type { Scope } from './treeScope.ts';

export interface FieldsOf {
  readonly model: Model;
  /** The entity, view or definition whose fields they are. */
  readonly holder: TreeItem;
  /** Where the fields stand: the path of what holds them. */
  readonly path: IdPath;
  readonly sortPrimaryKeysToTop?: boolean;
}

/** The fields of an item in its own order, each with those below it. */
export const getFieldBranches = (place: FieldsOf): readonly Branch[] => {
  const fields = place.holder.properties ?? [];
  const own = { ...place, passed: [] };
  const branches = fields.map((field, index) => getFieldBranch(own, field, index));

  return place.sortPrimaryKeysToTop ? sortPrimaryKeys(branches, place.model) : branches;
};

/** The same for the definitions of the model, whose rows are made when somebody looks at them. */
export const keepDefinitionBranches = ({ model, keptWith }: Scope, definitions: Definitions): KeptBranches => {
  const { properties: sources = [] } = definitions;
  const above = [model.id, definitions.id];
  const place = { model, holder: definitions, path: above, passed: [] };

  return {
    sources,
    above,
    // Each row knows its place among the others.
    getScope: (source) => keptWith[measureItem(source).shows === 'entities' ? 'entities' : 'definitions'],
    getLength: (source) => countFieldRows(model, undefined, [source as Field]),
    create: (source) => getFieldBranch(place, source as Field, sources.indexOf(source as Field)),
  };
};

/** The keys first, all else as it was. */
const sortPrimaryKeys = (branches: readonly Branch[], model: Model): readonly Branch[] => {
  const isKey = ({ item }: Branch): boolean => isInPrimaryKey(item as Field, model);

  return [true, false].flatMap((wanted) => branches.filter((branch) => isKey(branch) === wanted));
};

/** How many rows these branches have, without making any: where definitions refer to each other, there are millions. */
export const countFieldRows = (model: Model, entity: Entity | undefined, fields: readonly Field[] = []): number =>
  countRows({ model, entity, passed: [] }, fields);

interface CountedPlace extends Pick<FieldPlace, 'model' | 'passed' | 'depth'> {
  readonly entity: Entity | undefined;
}

const countRows = (place: CountedPlace, fields: readonly Field[] = []): number => {
  let count = fields.length;
  for (const field of fields) {
    const shown = isReference(field) ? findShown(place, field) : undefined;
    if (shown) count += countShown(place, shown);
    else if (field.properties?.length) count += countRows(place, field.properties);
  }
  return count;
};

/** What a reference shows below itself. */
interface Shown {
  readonly path: IdPath;
  readonly definition: TreeItem;
  readonly holder: TreeItem;
  /** The rows below a reference that no other one leads to. */
  count?: number;
}

/** By the definition's id: thousands of references may lead to the same few. */
const knownShown = memoize((_model: Model) => new Map<Id, Shown>());

const findShown = ({ model, entity }: CountedPlace, reference: Field): Shown | undefined => {
  const { refIdPath: path = [], refType, referenceDiff } = reference;
  const id = path.at(-1);
  // Differences belong to one reference, and internal definitions to one entity.
  const isCommon = id !== undefined && refType !== 'internal' && !referenceDiff;
  const known = isCommon ? knownShown(model).get(id) : undefined;
  if (known && isSamePath(known.path, path)) return known;

  const definition = findDefinition(model, reference, entity);
  if (!definition) return undefined;
  const shown = { path, definition, holder: getFieldHolder(model, definition).holder };
  if (isCommon) knownShown(model).set(id, shown);
  return shown;
};

const countShown = (place: CountedPlace, shown: Shown): number => {
  const { model, passed } = place;
  const { definition, holder } = shown;
  if (passed.length === 0 && shown.count !== undefined) return shown.count;

  const { depth = getUnfoldingDepth(model, definition) } = place;
  if (passed.length >= depth || passed.includes(holder.id)) return 0;
  const count =
    passed.length + 1 === depth
      ? countOwnRows(holder, model)
      : countRows({ ...place, passed: [...passed, holder.id], depth }, holder.properties);
  if (passed.length === 0) shown.count = count;
  return count;
};

/** Of a definition whose references show nothing: the same wherever it stands. */
const countOwnRows = memoizeWith((holder: TreeItem, model: Model): number =>
  countRows({ model, entity: undefined, passed: [holder.id], depth: 1 }, holder.properties),
);

const findDefinition = (model: Model, field: Field, entity: Entity | undefined): TreeItem | undefined =>
  isReference(field)
    ? resolveEntityReferenceDiff({ model: withOwnDefinitionsOf(model, field, entity), reference: field })
    : undefined;

interface FieldPlace extends FieldsOf {
  /** The definitions that the way leads through. One that refers to itself would go on for ever. */
  readonly passed: readonly Id[];
  /** Through how many it may lead. The first one tells. */
  readonly depth?: number;
}

const getFieldBranch = (place: FieldPlace, field: Field, index: number): Branch => {
  const { model, holder, passed } = place;
  const path = [...place.path, field.id];
  const row = { item: field, path, holderId: holder.id, place: index };

  const entity = indexById(model.collections).get(path[0] ?? '');
  const definition = findDefinition(model, field, entity);
  if (definition) {
    const { holder: content, ids } = getFieldHolder(model, definition);
    const { depth = getUnfoldingDepth(model, definition) } = place;
    const children = passed.length >= depth || passed.includes(content.id) ? [] : (content.properties ?? []);
    return {
      ...row,
      category: 'referenceRoot',
      selection: { category: 'referenceRoot', path: [...path, definition.id] },
      getChildren: () =>
        children.map((child, childIndex) =>
          getFieldBranch(
            { ...place, path: [...path, ...ids], passed: [...passed, content.id], depth },
            child,
            childIndex,
          ),
        ),
    };
  }

  const category = passed.length > 0 ? 'reference' : field.isPatternField ? 'patternField' : 'field';
  const { properties } = field;
  return {
    ...row,
    category,
    selection: { category, path },
    getChildren: properties?.length
      ? () => properties.map((child, childIndex) => getFieldBranch({ ...place, path }, child, childIndex))
      : undefined,
  };
};
