import type { DependencyContext } from '../../config/descriptors/checkDependency.ts';
import type { PropertyDescriptor } from '../../config/descriptors/propertyDescriptor.ts';
import { findNameProperty } from '../../config/levels/textProperties.ts';
import { getWordKeys } from '../../compare/merging/mergeValues.ts';
import { getComparedProperties } from '../../compare/visual/comparedProperties.ts';
import type { ComparedRow, Comparison, PropertyDifference } from '../../compare/visual/comparison.ts';
import { openReference } from '../../compare/visual/shownItems.ts';
import { findTypeDifference, typeKeywords } from '../../compare/visual/typeChanges.ts';
import { readValue, showValue, type ValueHolder } from '../../formats/documentation/content/propertyRows.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { itemLists } from '../../model/modelParts.ts';
import { getProperty, isRecord, listRows, ownValue, textOrEmpty } from '../../model/objects.ts';
import { listTypes } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getDependencyContext } from '../../modelling/dependencyContext.ts';
import { getObjectName, type NameKind } from '../../modelling/labels/objectName.ts';
import { getItemByPath, isReference } from '../../modelling/navigation.ts';
import type { Selection } from '../../modelling/pane/itemOptions.ts';
import { getSettings, prepareProperties } from '../../modelling/pane/settings.ts';
import { getReferencePath } from '../../modelling/references/referencePath.ts';
import { isField } from './rowLabels.ts';

/** A property as both sides and the merged model have it, in words. */
export interface PropertyLine {
  /** The key that the comparison has for the difference: "indexes/4711/indxName". */
  readonly key: string;
  readonly name: string;
  readonly depth: number;
  /** Gathers the lines below it. Its values are its name, or where a side has it instead. */
  readonly isHeading?: boolean;
  readonly left: string;
  readonly right: string;
  /** Absent while the merged model isn't there. */
  readonly merged?: string | undefined;
  readonly difference?: PropertyDifference | undefined;
}

export interface PropertyTab {
  readonly name: string;
  readonly lines: readonly PropertyLine[];
}

interface PropertyRequest {
  readonly comparison: Comparison;
  readonly row: ComparedRow;
  readonly displayName: NameKind;
  /** The object in the merged model. */
  readonly merged?: ItemOfModel | undefined;
}

interface ItemOfModel {
  readonly model: Model;
  readonly item: TreeItem;
  /** The reference that the model holds in place of what is shown. */
  readonly stored?: TreeItem | undefined;
}

/** The properties of an object by the tabs of the properties pane, with what each side says. */
export const getPropertyTabs = (request: PropertyRequest): readonly PropertyTab[] => {
  const merged =
    request.merged &&
    createHolder(request, { ...request.merged, item: withWordsOfSide(request.row, request.merged.item) });
  const holders = { left: createSideHolder(request, 'left'), right: createSideHolder(request, 'right'), merged };
  const tabs = new Map<string, readonly PropertyDescriptor[]>();
  // What only one of them has, such as the properties of another type, follows what both have.
  for (const holder of [holders.right, holders.left, holders.merged]) {
    if (!holder) continue;
    for (const { tabName, structure } of getSettings(holder.selection, holder.item)) {
      const own = structure.filter(
        ({ fieldKeyword }) => request.row.category !== 'model' || !haveRows.has(fieldKeyword),
      );
      if (own.length > 0) tabs.set(tabName, join(tabs.get(tabName), own));
    }
  }
  const properties = isField(request.row) ? joinTypes(request.row.properties) : request.row.properties;
  const differences = new Map(properties.flatMap(listParts).map((each) => [each.key, each]));
  const typeKey = isField(request.row) ? (findTypeDifference(properties)?.key ?? 'type') : undefined;
  const place = { ...holders, isMerged: merged !== undefined, differences, typeKey, above: '', depth: 0 };
  const shown = new Set<string>();
  const isNew = ({ key }: PropertyLine) => !shown.has(key) && shown.add(key);
  // What belongs to the type of one side is something undeclared to the other: the first tab that knows it has it.
  const listed = [...tabs].map(([name, descriptors]) => ({ name, lines: listLines(place, descriptors).filter(isNew) }));
  // A difference that no tab shows is one all the same.
  const compared = getComparedProperties(request.comparison.target, false);
  const missing = properties
    .filter(({ key }) => !shown.has(key))
    .flatMap(({ keyword }) => {
      const described = request.row.category === 'heading' ? undefined : compared(request.row.category).get(keyword);
      return listLines(place, [{ fieldName: keyword, fieldType: 'text', fieldKeyword: keyword, ...described }]);
    });
  const [first, ...others] = listed;
  return missing.length > 0
    ? [{ name: '', ...first, lines: [...(first?.lines ?? []), ...missing] }, ...others]
    : listed;
};

/** A model has thousands of relationships. Each is a row of the tree, with its own properties. */
const haveRows: ReadonlySet<string | undefined> = new Set(itemLists);

/** The model tells the type of a field by several properties. For a person it is one. */
const joinTypes = (properties: readonly PropertyDifference[]): readonly PropertyDifference[] => {
  const leader = findTypeDifference(properties);
  if (!leader) return properties;
  const isIncompatible = properties.some((each) => typeKeywords.includes(each.key) && each.isIncompatible);
  return properties.flatMap((each) =>
    each === leader
      ? { ...each, ...(isIncompatible && { isIncompatible }) }
      : typeKeywords.includes(each.key)
        ? []
        : each,
  );
};

const nameTypes = (field: Field): string => listTypes(field).join(', ');

interface SideHolder extends ValueHolder {
  readonly item: TreeItem;
  readonly selection: Selection;
  readonly context: DependencyContext;
}

const createSideHolder = (request: PropertyRequest, side: 'left' | 'right') => {
  const { comparison, row } = request;
  const item = row[side];
  return item && createHolder(request, { model: comparison[side].model, item, stored: row.stored?.[side] });
};

/** What one side has written about a field is in another property where the merged model has made that a reference. */
const withWordsOfSide = ({ left, right }: ComparedRow, item: TreeItem): TreeItem => {
  const [held, written] = getWordKeys(item);
  const side = [left, right].find((each) => each && isReference(each) !== isReference(item));
  const words = textOrEmpty(side?.[written]);
  return words && textOrEmpty(item[held]).includes(words) ? { ...item, [written]: words } : item;
};

const createHolder = (
  { comparison: { target }, row: { category, path }, displayName }: PropertyRequest,
  { model, item, stored = item }: ItemOfModel,
) => {
  if (category === 'heading') return undefined;
  const place = { target, model, path: category === 'model' ? [] : path };
  const nameOf = (each: TreeItem) => getObjectName(each, displayName);
  return {
    scope: { target, model, nameOf },
    item,
    values: { ...item, refPath: nameReference(model, stored, nameOf) },
    path: place.path,
    // The row of an edge compares its relationship. Its fields have rows of their own.
    selection: { ...place, category: category === 'graphConnection' ? 'relationship' : category },
    context: getDependencyContext(place),
  };
};

const nameReference = (model: Model, item: TreeItem, nameOf: (item: TreeItem) => string): string => {
  const definition = item.refIdPath && getItemByPath(model, item.refIdPath);
  return getReferencePath(model, item) ?? (definition ? nameOf(definition) : '');
};

const join = (known: readonly PropertyDescriptor[] = [], more: readonly PropertyDescriptor[]) => {
  const keywords = new Set(known.map(({ fieldKeyword }) => fieldKeyword));
  return [...known, ...more.filter(({ fieldKeyword }) => !keywords.has(fieldKeyword))];
};

const listParts = (difference: PropertyDifference): readonly PropertyDifference[] => [
  difference,
  ...(difference.parts ?? []).flatMap(listParts),
];

interface Place {
  readonly left: SideHolder | undefined;
  readonly right: SideHolder | undefined;
  readonly merged: SideHolder | undefined;
  /** Whether the merged model is there. What it hasn't is empty then. */
  readonly isMerged: boolean;
  readonly differences: ReadonlyMap<string, PropertyDifference>;
  /** The key of the line that shows a field's type. */
  readonly typeKey: string | undefined;
  /** What the keys of the lines begin with. */
  readonly above: string;
  readonly depth: number;
}

const listLines = (place: Place, descriptors: readonly PropertyDescriptor[]): readonly PropertyLine[] =>
  descriptors.flatMap((descriptor) => {
    const { fieldKeyword, fieldName = '', structure } = descriptor;
    if (!fieldKeyword) return [];

    const { depth, differences, typeKey } = place;
    const isType = typeKey !== undefined && depth === 0 && typeKeywords.includes(fieldKeyword);
    const key = isType ? typeKey : place.above + fieldKeyword;
    const difference = differences.get(key);
    if (structure) {
      const lines = listRecords({ ...place, above: `${key}/`, depth: depth + 1 }, descriptor);
      return lines.length > 0
        ? [{ key, name: fieldName, depth, isHeading: true, left: '', right: '', difference }, ...lines]
        : [];
    }
    const show = (holder: SideHolder | undefined): string =>
      isType && holder ? nameTypes(holder.item as Field) : toText(holder, descriptor);
    const line = {
      key,
      name: fieldName,
      depth,
      left: show(place.left),
      right: show(place.right),
      merged: place.isMerged ? show(place.merged) : undefined,
      difference,
    };
    return line.left || line.right || line.merged || difference ? [line] : [];
  });

const toText = (holder: SideHolder | undefined, descriptor: PropertyDescriptor): string => {
  const value = holder ? readValue(holder, descriptor) : '';
  if (typeof value === 'string') return value;
  return 'text' in value ? value.text : 'markdown' in value ? value.markdown : value.code;
};

/** The rows of a list, each with its counterpart. A block is a list of one. */
const listRecords = (
  place: Place,
  { fieldKeyword = '', structure = [] }: PropertyDescriptor,
): readonly PropertyLine[] => {
  const [left, right, merged] = [place.left, place.right, place.merged].map((holder) =>
    ownValue(holder?.values ?? {}, fieldKeyword),
  );
  if (!Array.isArray(left) && !Array.isArray(right)) {
    const block = {
      ...place,
      left: within(place.left, left),
      right: within(place.right, right),
      merged: within(place.merged, merged),
    };
    return listLines(block, describeRecords(block, structure));
  }
  const [lefts, rights, mergeds] = [left, right, merged].map((list) => new Map(listRows(list).map(withId)));
  const nameKey = findNameProperty(structure)?.fieldKeyword ?? '';
  return [...new Set([...(rights?.keys() ?? []), ...(lefts?.keys() ?? [])])].flatMap((id, index) => {
    const key = place.above + id;
    const pair = { left: within(place.left, lefts?.get(id)), right: within(place.right, rights?.get(id)) };
    const inside = {
      ...place,
      ...pair,
      merged: within(place.merged, mergeds?.get(id)),
      above: `${key}/`,
      depth: place.depth + 1,
    };
    const lines = listLines(inside, describeRecords(inside, structure));
    const name = lines.find((line) => line.key === inside.above + nameKey);
    const heading = name?.right || name?.left || String(index + 1);
    const nameOn = (side: 'left' | 'right' | 'merged'): string =>
      inside[side] ? heading : nameInOtherTable(place[side], [fieldKeyword, id, nameKey]);
    return [
      {
        key,
        name: heading,
        depth: place.depth,
        isHeading: true,
        left: nameOn('left'),
        right: nameOn('right'),
        merged: place.isMerged ? nameOn('merged') : undefined,
        difference: place.differences.get(key),
      },
      ...lines,
    ];
  });
};

/** An index may have gone along with its columns: "customers.byCity". */
const nameInOtherTable = (
  holder: SideHolder | undefined,
  [list, id, nameKey]: readonly [list: string, id: string, nameKey: string],
): string => {
  if (!holder) return '';
  const { model, nameOf } = holder.scope;
  for (const entity of model.collections ?? []) {
    const row = listRows(getProperty(openReference(entity, model).item, list)).find((each) => each['id'] === id);
    if (row) return `${nameOf(entity)}.${textOrEmpty(row[nameKey])}`;
  }
  return '';
};

const withId = (record: Readonly<Record<string, unknown>>, index: number) =>
  [showValue(record['id']) || String(index), record] as const;

const within = (holder: SideHolder | undefined, values: unknown): SideHolder | undefined =>
  holder && isRecord(values) ? { ...holder, values } : undefined;

const describeRecords = ({ left, right }: Place, structure: readonly PropertyDescriptor[]) =>
  [right, left].reduce<readonly PropertyDescriptor[]>(
    (known, holder) =>
      holder ? join(known, prepareProperties(holder.selection, structure, holder.values, holder.context)) : known,
    [],
  );

/** A heading stays with what it gathers, and a new index with all that it says. */
export const isDifferent = (line: PropertyLine, lines: readonly PropertyLine[]): boolean =>
  lines.some(
    ({ key, difference }) =>
      difference &&
      (key === line.key ||
        key.startsWith(`${line.key}/`) ||
        (oneSided.has(difference.type) && line.key.startsWith(`${key}/`))),
  );

const oneSided: ReadonlySet<string> = new Set(['added', 'deleted']);
