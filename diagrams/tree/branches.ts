import type { Field, TreeItem } from '../../model/field.ts';
import type { Id, IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import type { Model } from '../../model/model.ts';
import { pick } from '../../model/objects.ts';
import type { SelectedItem } from '../../model/selectedItem.ts';
import { getItemCategory } from '../../modelling/itemCategory.ts';
import { getDefinitionByReference, getItemByPath, isReference } from '../../modelling/navigation.ts';
import { getFieldHolder } from '../../modelling/references/chains.ts';
import { resolveEntityReferenceDiff, resolvePolyglotReference } from '../../modelling/references/polyglot.ts';
import { getUnfoldingDepth } from '../../modelling/references/unfoldingDepth.ts';

/** An item in a tree, with the data for selecting it. Its children are only read when they are shown. */
export interface Branch extends SelectedItem {
  readonly item: TreeItem;
  /** The path to the item itself. For a reference, the path of the selection continues with the definition. */
  readonly ownPath: IdPath;
  /** For a reference, its definition. */
  readonly definition?: TreeItem;
  /** Whether the item belongs to a definition, and is shown because of a reference. */
  readonly isInReference: boolean;
  /** For a root, whether its fields come from another model. */
  readonly isDerived?: boolean;
  /** The item's index among its siblings in the model. */
  readonly place: number;
  /** Undefined if there are no children. */
  readonly getChildren?: () => readonly Branch[];
}

/** Creates the tree of an entity, a view, a graph's edge, a block of definitions or a single field. */
export const findRootBranch = (model: Model, path: IdPath): Branch | undefined => {
  const stored = getItemByPath(model, path);
  if (!stored) return undefined;
  if (path.length > 1 && stored.type !== 'definitions') {
    const place = getItemByPath(model, path.slice(0, -1))?.properties?.findIndex(({ id }) => id === stored.id);
    return getFieldBranch({ model, path: path.slice(0, -1), passed: [] }, stored as Field, Math.max(0, place ?? 0));
  }

  // An entity from a polyglot model has the fields of its definition as its own.
  const definition = isReference(stored) ? getDefinitionByReference(stored, model, 'stored') : undefined;
  const content = definition ? resolvePolyglotReference(stored, definition) : stored;
  const isEdge = path.length === 1 && indexById(model.graphConnections).has(stored.id);
  // An edge has the name of its relationship.
  const relationship = isEdge ? indexById(model.relationships).get(stored.id) : undefined;
  const item = relationship?.name ? { ...content, ...pick(relationship, ['name', 'code']) } : content;
  return {
    item,
    category: isEdge ? 'graphConnection' : getItemCategory(model, path),
    path,
    ownPath: path,
    isInReference: false,
    isDerived: definition !== undefined,
    place: 0,
    ...offerChildren({ model, path: definition ? [...path, definition.id] : path, passed: [] }, item),
  };
};

interface Place {
  readonly model: Model;
  /** The path of the item with the fields. */
  readonly path: IdPath;
  /** The ids of the definitions above. A definition that contains itself would never end. */
  readonly passed: readonly Id[];
  /** The largest number of nested definitions. One is enough to determine the type. */
  readonly depth?: number;
}

const offerChildren = (place: Place, { type, properties = [] }: TreeItem): Pick<Branch, 'getChildren'> => {
  if (properties.length === 0) return {};
  const getChildren = (): readonly Branch[] => {
    const children = properties.map((field, index) => getFieldBranch(place, field, index));
    return type === 'multiple' ? sortArrayItemsForMultiple(children) : children;
  };
  return { getChildren };
};

const sortArrayItemsForMultiple = (children: readonly Branch[]): readonly Branch[] =>
  [true, false].flatMap((isItem) => children.filter(({ item }) => Boolean(item.arrayItem) === isItem));

const getFieldBranch = (place: Place, item: Field, index: number): Branch => {
  const { model, passed } = place;
  const ownPath = [...place.path, item.id];
  const own = { item, ownPath, isInReference: passed.length > 0, place: index };
  const definition = isReference(item) ? resolveEntityReferenceDiff({ model, reference: item }) : undefined;
  if (!definition) {
    const category: ItemCategory = own.isInReference ? 'reference' : item.isPatternField ? 'patternField' : 'field';
    return { ...own, category, path: ownPath, ...offerChildren({ ...place, path: ownPath }, item) };
  }

  const { holder, ids } = getFieldHolder(model, definition);
  const { depth = getUnfoldingDepth(model, definition) } = place;
  const isEndless = passed.length >= depth || passed.includes(holder.id);
  return {
    ...own,
    definition,
    category: 'referenceRoot',
    path: [...ownPath, definition.id],
    ...(!isEndless &&
      offerChildren({ model, path: [...ownPath, ...ids], passed: [...passed, holder.id], depth }, holder)),
  };
};

/**
 * Finds the reference whose definition determines the type of a branch. A field of a view has the type of the field
 * that it shows, which may be a reference.
 */
export const findTypingReference = (model: Model, branch: TypedBranch): TypedBranch | undefined => {
  const { item, definition } = branch;
  if (item.refType !== 'collectionReference') return definition && branch;
  if (!definition || !isReference(definition) || definition.refType === 'collectionReference') return undefined;
  return {
    item: definition,
    definition: getDefinitionByReference(definition, model, 'shown'),
    path: item.refIdPath ?? [],
  };
};

type TypedBranch = Pick<Branch, 'item' | 'definition' | 'path'>;

export const getPathKey = (path: IdPath): string => path.join(' ');
