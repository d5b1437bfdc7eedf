import { getProperty } from '../../../model/objects.ts';
import type { TreeItem } from '../../../model/field.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { typeOf } from '../../../modelling/fieldTypes/fieldTypes.ts';
import { isMember } from '../../../modelling/keys/documentPaths.ts';
import { getForeign, type FieldNode } from '../../../modelling/picking/fieldNodes.ts';
import { getFields, type FieldsRequest } from '../../../modelling/picking/modelFields.ts';
import { getUnfoldingDepth } from '../../../modelling/references/unfoldingDepth.ts';
import type { DisabledItems, FieldPickerRequest } from './fieldPicker.ts';

export interface PickerRow {
  readonly node: FieldNode;
  /** The row's place among its siblings, after those of the rows above it. */
  readonly places: readonly number[];
  /** The name with the names of what is around it. */
  readonly fullName: string;
  /** How deep in its entity a field is, from 1. What only holds fields has 0, and can't be picked. */
  readonly level: number;
  /** Nothing where there is nothing to open. */
  readonly isExpanded: boolean | undefined;
}

export interface PickerTree {
  readonly request: FieldsRequest;
  readonly roots: readonly FieldNode[];
  /** The level of the roots: 1 if they are the fields of a single entity, which itself has no row. */
  readonly level: number;
}

export const createPickerTree = (request: FieldsRequest, roots = getFields(request)): PickerTree => {
  const [only] = roots.flatMap((node) => (isContainer(request, node) ? node.getChildren() : [node]));
  return request.entityIds?.length === 1
    ? { request, roots: only?.getChildren() ?? [], level: 1 }
    : { request, roots, level: 0 };
};

const isContainer = ({ model }: FieldsRequest, { source }: FieldNode): boolean =>
  indexById(model.buckets).has(source.id);

export const getRowKey = ({ places }: Pick<PickerRow, 'places'>): string => places.join();

/** How many entities are open at first, in as many containers. Behind them there may be thousands. */
const openEntities = 10;

/** What is in sight. A reference is closed until a person opens it: what it leads to may have no end. */
export const listPickerRows = (tree: PickerTree, toggled: ReadonlySet<string>): readonly PickerRow[] => {
  const rows: PickerRow[] = [];
  const visit = (row: PickerRow): void => {
    const isEntity = row.level === 0 && !isContainer(tree.request, row.node);
    const isOpenAtFirst = isEntity ? row.places.every((place) => place < openEntities) : !row.node.isRef;
    const isExpanded = row.isExpanded === undefined ? undefined : isOpenAtFirst !== toggled.has(getRowKey(row));
    rows.push({ ...row, isExpanded });
    if (isExpanded) getRowsBelow(tree, row).forEach(visit);
  };
  getRowsBelow(tree).forEach(visit);
  return rows;
};

/** More matches aren't listed: the person types on to narrow them. */
const mostMatches = 1000;

/** The fields whose full name holds a text, open or not. */
export const findPickerRows = (
  tree: PickerTree,
  text: string,
  isOffered = ({ level }: PickerRow): boolean => level > 0,
): readonly PickerRow[] => {
  const wanted = text.toLowerCase();
  const found: PickerRow[] = [];
  const visit = (row: PickerRow, reach?: number): void => {
    if (found.length === mostMatches) return;
    const { node, level, fullName } = row;
    if (isOffered(row) && fullName.toLowerCase().includes(wanted)) found.push({ ...row, isExpanded: undefined });
    const left = node.isRef && level > 0 ? (reach ?? getUnfoldingDepth(tree.request.model, node.item)) - 1 : reach;
    if (left !== -1) for (const below of getRowsBelow(tree, row)) visit(below, left);
  };
  for (const row of getRowsBelow(tree)) visit(row);
  return found;
};

const getRowsBelow = ({ request, roots, level }: PickerTree, above?: PickerRow): readonly PickerRow[] => {
  const holder = above && !isContainer(request, above.node) ? above : undefined;
  return (above?.node.getChildren() ?? roots).map((node, place) => ({
    node,
    places: [...(above?.places ?? []), place],
    fullName: holder ? `${holder.fullName}.${node.name}` : node.name,
    level: holder ? holder.level + 1 : level,
    isExpanded: node.item.properties?.length || isContainer(request, node) ? false : undefined,
  }));
};

/** For a reference, two types count: its own, and that of what it stands for. */
export const isRowDisabled = (row: PickerRow, rules: DisabledItems = []): boolean => {
  const { item, source } = row.node;
  const fields = [source, item];

  return rules.some(({ type, parameters = [] }) => {
    if (type === 'allowTypes')
      return !fields.some((field) => parameters.includes(typeOf(field)) || parameters.includes(field.type ?? ''));
    if (type === 'nested') return row.level > 1;
    if (type === 'inOtherFields') return listFieldsAround(row).some(isMember);
    if (type === 'unnamed') return !isMember(source) && !source.arrayItem;
    if (type === 'fields') return parameters.includes(source.id);
    return type === 'primaryKey' && Boolean(getProperty(source, 'primaryKey'));
  });
};

const listFieldsAround = ({ node, level }: PickerRow): readonly TreeItem[] => {
  const around: TreeItem[] = [];
  for (let above = node.parent; above && around.length < level - 1; above = above.parent) around.push(above.source);
  return around;
};

/** From top to bottom, unless their order has a meaning. A reference is picked as the field, not as its definition. */
export const getPickedPaths = (
  { request: { model } }: PickerTree,
  rows: readonly PickerRow[],
  isOrdered = false,
): readonly IdPath[] =>
  (isOrdered ? rows : rows.toSorted(byPlace)).map(({ node }) =>
    getForeign({ model, item: node }).slice(0, node.isRef ? -1 : undefined),
  );

const byPlace = ({ places: left }: PickerRow, { places: right }: PickerRow): number =>
  left.map((place, level) => place - (right[level] ?? -1)).find(Boolean) ?? left.length - right.length;

/** Whether a key has the field already. Another use of its definition shows the same field, which is none of it. */
export const isPartOfKey = (
  { chosenIds, chosenPaths }: Pick<FieldPickerRequest, 'chosenIds' | 'chosenPaths'>,
  { source, parent }: FieldNode,
): boolean => {
  if (!chosenIds.includes(source.id) || !chosenPaths) return chosenIds.includes(source.id);

  const above: Id[] = [];
  for (let each = parent; each && !('collectionName' in each.source); each = each.parent) above.push(each.source.id);
  return chosenPaths.some(
    (path) => path.at(-1) === source.id && (path.length === 1 || above.every((id) => path.includes(id))),
  );
};
