import { isEqual, mapValues } from '../../common/records.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { isRows, type Row } from '../../formats/importing/pairIds.ts';
import {
  describeKey,
  describeName,
  describeType,
  getTypeKeywords,
  isSilent,
  isStated,
  joinPlace,
  keyMarks,
  listOwnStatements,
  listPlaces,
  withoutIds,
  type Places,
} from '../../formats/importing/statements.ts';
import { note } from '../../formats/reading/objectNotes.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { mapList } from '../../model/lists.ts';
import type { View } from '../../model/view.ts';
import { updateQueriesAfterEdit } from '../../formats/sql/views/updateQueriesAfterEdit.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, isBlank, listRows, omit, pick, withChanges } from '../../model/objects.ts';
import { isNameKey } from '../../model/propertyRoles.ts';
import type { Statement } from '../../model/sourceDigest.ts';
import { findFieldById, getItemById } from '../../modelling/fieldIndex.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { isLostPart } from '../../modelling/keys/lostParts.ts';
import { getObjectName } from '../../modelling/labels/objectName.ts';
import { correctPaths } from './correctPaths.ts';

export interface ReadField {
  /** Where the source has it, unless both sides have renamed it. */
  readonly place: string | undefined;
  /** The sides that still have it there. */
  readonly homes: readonly Side[];
  /** Its place among all that was said: the order in the source. */
  readonly order: number;
}

type Side = 'left' | 'right';

interface Restoring {
  readonly target: TargetConfigs;
  /** Under common ids. */
  readonly sides: Readonly<Record<Side, Model>>;
  readonly base: Model;
  readonly fields: ReadonlyMap<Id, ReadField>;
  readonly objectIds: ReadonlySet<Id>;
  /** Objects of the common version of which both sides have read something new. */
  readonly retoldIds: ReadonlySet<Id>;
  /** Whether a source has said this of an object. */
  readonly hasSaid: (id: Id, statement: Statement) => boolean;
  /** Whether a source has said anything in this place of an object. */
  readonly hasToldOf: (id: Id, place: string) => boolean;
  /** Whether both sides have read it since. */
  readonly hasToldBoth: (id: Id, statement: Statement) => boolean;
}

/** The common version with the objects and fields that both sides have read since, as their source has told them. */
export const restoreRead = (restoring: Restoring): Model => {
  const { sides, base, fields, objectIds, retoldIds } = restoring;
  const restoreList = (list: (model: Model) => readonly TreeItem[] | undefined): readonly TreeItem[] => {
    const [left, right] = [sides.left, sides.right].map(list);
    const owns = list(base) ?? [];
    const known = indexById(owns);
    const grown = mapList(owns, (item) => {
      const retold = retoldIds.has(item.id) ? addNews(restoring, item) : item;
      const parents = { left: indexById(left).get(item.id), right: indexById(right).get(item.id) };
      return fields.size > 0 ? addToObject(restoring, retold, { parents, owner: item.id }) : retold;
    });
    const ids = new Set([...(left ?? []), ...(right ?? [])].map(({ id }) => id));
    const added = [...ids].flatMap((id) => {
      const versions = [indexById(left).get(id), indexById(right).get(id)];
      return objectIds.has(id) && !known.has(id) ? restore(restoring, versions, { place: '', owner: id }) : [];
    });
    return added.length > 0 ? [...grown, ...added] : grown;
  };
  const definitions = base.definitions ?? sides.left.definitions ?? sides.right.definitions;
  const types = restoreList((model) => model.definitions?.properties);
  const lists = (['buckets', 'collections', 'views', 'relationships'] as const).flatMap((name) => {
    const items = restoreList((model) => model[name] as readonly TreeItem[] | undefined);
    return items.length > 0 ? [[name, items] as const] : [];
  });
  const grown = withChanges<Model>(base, {
    ...Object.fromEntries(lists),
    ...(definitions && types.length > 0 && { definitions: { ...definitions, properties: types as readonly Field[] } }),
  });
  // Views and foreign keys come from either side, which may have moved the field that they lead to.
  return restoreQueries(restoring, correctPaths(grown));
};

/** Where each side has renamed something that a query reads, neither has it as its source does. So the names are put back. */
const restoreQueries = ({ target, sides, objectIds, hasToldBoth }: Restoring, model: Model): Model =>
  [sides.left, sides.right].reduce((restored, side) => {
    const views = indexById(side.views);
    const open = (restored.views ?? []).flatMap((view): readonly View[] => {
      const { selectStatement } = views.get(view.id) ?? {};
      const isOpen = selectStatement && !view.selectStatement && objectIds.has(view.id);
      return isOpen ? [{ ...view, selectStatement }] : [];
    });
    if (open.length === 0) return restored;
    const { views: named } = updateQueriesAfterEdit({ target, model: { ...restored, views: open }, before: side });
    const told = indexById(named?.filter((view) => hasToldBoth(view.id, describeQuery(view))));
    return { ...restored, views: mapList(restored.views ?? [], (view) => told.get(view.id) ?? view) };
  }, model);

/** The known object with what both sides have read of it since, such as an index or another length of a column. */
const addNews = (restoring: Restoring, item: TreeItem): TreeItem => {
  const places = getPlacesInSource(restoring, item.id);
  const { left, right } = restoring.sides;
  // What has gone with its object needn't be searched for in the whole model.
  const holders = [left, right].filter((model) => getItemById(model, item.id));
  const update = <Known extends TreeItem>(known: Known): Known => {
    const versions = holders.flatMap((model) => getItemById(model, known.id) ?? []);
    const place = places.get(known.id);
    if (place === undefined || versions.every((version) => version === known)) return known;
    return retell({ ...restoring, places }, { known, versions }, { place, owner: item.id }) as Known;
  };
  return mapFieldsBelow(update(item), update);
};

interface Retold {
  readonly known: TreeItem;
  readonly versions: readonly TreeItem[];
}

const retell = (
  { places, ...restoring }: Restoring & { readonly places: Places },
  { known, versions }: Retold,
  { place, owner }: Origin & { readonly place: string },
): TreeItem => {
  const { target, hasSaid, hasToldBoth } = restoring;
  const ofType = [known, ...versions].flatMap((each) => getTypeKeywords(target, each));
  const isPlain = [known, ...versions].every(({ properties }) => !properties);
  const typed = versions.find(
    (each) => isPlain && hasToldBoth(owner, { place: joinPlace(place, 'type'), value: describeType(target, each) }),
  );
  const keywords = new Set(versions.flatMap((each) => Object.keys(each)));
  const news = [...keywords].flatMap((keyword) => {
    const present = getProperty(known, keyword);
    const values = versions.map((each) => getProperty(each, keyword));
    const isSame = values.every((value) => isEqual(value, present));
    if (isSame || ofType.includes(keyword) || !isStated(keyword, known)) return [];
    if (values.some(isRows)) {
      const before = listRows(present) as readonly Row[];
      const isNew = (row: Row): boolean => {
        const statements = listOwnStatements({ [keyword]: [row] }, { target, places }, place);
        // A person's own index may have the same fields.
        const isRead = statements.some((each) => each.place.includes(row.id) && hasSaid(owner, each));
        return isRead && !indexById(before).has(row.id) && statements.some((each) => hasToldBoth(owner, each));
      };
      const lists = values.map((list) => (isRows(list) ? list.filter(isNew) : []));
      const rows = listRows(restoreValue(restoring, lists, { place, owner, keyword }));
      return rows.length > 0 ? [[keyword, [...before, ...rows]] as const] : [];
    }
    const at = joinPlace(place, keyword);
    const isTold = (value: unknown): boolean =>
      !isBlank(value) && hasToldBoth(owner, { place: at, value: withoutIds(value, places) });
    const told = values.find(isTold);
    return told === undefined ? [] : [[keyword, told] as const];
  });
  return {
    ...(typed ? { ...omit<TreeItem>(known, ofType), ...pick(typed, ofType) } : known),
    ...Object.fromEntries(news),
  };
};

interface Parents {
  readonly parents: Readonly<Record<Side, TreeItem | undefined>>;
  /** The object whose notes tell of the fields. */
  readonly owner: Id;
}

/** The item with the fields that both have read, each where its source has it. */
const addFields = <Item extends TreeItem>(restoring: Restoring, item: Item, { parents, owner }: Parents): Item => {
  const { sides, fields } = restoring;
  const find = (id: Id): Readonly<Record<Side, TreeItem | undefined>> => ({
    left: getItemById(sides.left, id),
    right: getItemById(sides.right, id),
  });
  const known = mapList(item.properties ?? noFields, (field) =>
    field.properties ? addFields(restoring, field, { parents: find(field.id), owner }) : field,
  );
  const properties = [...known];
  const ids = new Set(known.map(({ id }) => id));
  const found = new Map<Id, ReadField & { readonly before: Id | undefined }>();
  // Whoever has moved a known field has the new ones behind another one.
  const order = new Map(known.map(({ id }, index) => [id, index]));
  const isMoved = (side: Side): boolean => {
    const places = (parents[side]?.properties ?? noFields).flatMap(({ id }) => order.get(id) ?? []);
    return places.some((place, index) => place < (places[index - 1] ?? 0));
  };
  for (const side of isMoved('left') ? (['right', 'left'] as const) : (['left', 'right'] as const)) {
    const siblings = parents[side]?.properties ?? noFields;
    for (const [index, { id }] of siblings.entries()) {
      const read = ids.has(id) || found.has(id) ? undefined : fields.get(id);
      if (!read || (read.homes.length > 0 && !read.homes.includes(side))) continue;
      found.set(id, { ...read, before: siblings.slice(0, index).findLast((sibling) => ids.has(sibling.id))?.id });
    }
  }
  for (const [id, { place, homes, before }] of [...found].toSorted(([, one], [, other]) => other.order - one.order)) {
    const { left, right } = find(id);
    const field = restore(restoring, homes[0] === 'right' ? [right, left] : [left, right], { place, owner });
    properties.splice(properties.findIndex((sibling) => sibling.id === before) + 1, 0, field as Field);
  }
  const grown = properties.length > known.length ? properties : known;
  return grown === (item.properties ?? noFields) ? item : { ...item, properties: grown };
};

const noFields: readonly Field[] = [];

/** The same for an object, which has definitions, too. */
const addToObject = (restoring: Restoring, item: TreeItem, { parents, owner }: Parents): TreeItem => {
  const grown = addFields(restoring, item, { parents, owner });
  const blocks = { left: parents.left?.definitions, right: parents.right?.definitions };
  const block = blocks.left ?? blocks.right;
  const known = item.definitions ?? (block && { ...block, properties: noFields });
  const definitions = known && addFields(restoring, known, { parents: blocks, owner });
  return definitions === known ? grown : { ...grown, definitions };
};

interface Origin {
  readonly place: string | undefined;
  readonly owner: Id;
}

/**
 * An object or a field as its source has told it. Where the sides differ, that one has left it alone whose value is among
 * what was said. What neither has from there was added since. A name, a type or a container that each has changed is left
 * out: then it is an edit of both, also where one of them has deleted the whole.
 */
const restore = (restoring: Restoring, found: readonly (TreeItem | undefined)[], origin: Origin): TreeItem => {
  const { target, sides, base, hasToldOf } = restoring;
  const { place, owner } = origin;
  const versions = found.filter((version) => version !== undefined);
  const hasSaid = (statement: Statement): boolean => place !== undefined && restoring.hasSaid(owner, statement);
  const ordered = place === '' ? versions.toSorted(byStatements(hasSaid)) : versions;
  const [first = { id: owner }] = ordered;
  const code = getObjectName(first, 'technical');
  // The source knows no business names.
  const named = versions.find((each) => getName(each) === code && getObjectName(each, 'technical') === code) ?? first;
  const isOpen = (describe: (version: TreeItem) => Statement, print: (version: TreeItem) => unknown): boolean => {
    if (versions.length > 1 && isEqual(...(versions.map(print) as [unknown, unknown]))) return false;
    const statements = versions.map(describe);
    if (isToldApart(restoring, owner, statements)) return true;
    return (
      !statements.some(hasSaid) && (place === undefined || statements.some((each) => hasToldOf(owner, each.place)))
    );
  };
  const describeTypeHere = (version: TreeItem): Statement => ({
    place: joinPlace(place ?? '', 'type'),
    value: describeType(target, version),
  });
  const describeHome = ({ bucketId = '' }: TreeItem): Statement => {
    const containers = [base, sides.left, sides.right].flatMap(({ buckets }) => indexById(buckets).get(bucketId) ?? []);
    return note('schema', containers[0] ? getObjectName(containers[0], 'technical') : '');
  };
  const isNameOpen = !place && isOpen(describeName, getName);
  const isTypeOpen = isOpen(describeTypeHere, (version) => describeType(target, version));
  const typed = ordered.find((each) => hasSaid(describeTypeHere(each))) ?? named;
  const findHome = (): unknown =>
    isOpen(describeHome, ({ bucketId }) => bucketId)
      ? undefined
      : (versions.find((each) => hasSaid(describeHome(each))) ?? typed).bucketId;
  const ofType = new Set(versions.flatMap((each) => getTypeKeywords(target, each)));
  const keywords = new Set(versions.flatMap((each) => Object.keys(each)));
  const values = [...keywords].flatMap((keyword) => {
    if (keyword === 'properties' || keyword === 'definitions') return [];
    if ((isNameOpen && isNameKey(keyword)) || (isTypeOpen && ofType.has(keyword))) return [];
    // No source says this of a reference.
    if (keyword === 'refDescription' && new Set(versions.map((each) => each.refDescription)).size > 1) return [];
    const isOfType = ofType.has(keyword) || !isStated(keyword, typed);
    const value = isNameKey(keyword)
      ? getProperty(named, keyword)
      : keyword === 'bucketId'
        ? findHome()
        : keyMarks.has(keyword) && place !== ''
          ? getProperty(findWithKey(restoring, owner, typed), keyword)
          : isOfType
            ? getProperty(typed, keyword)
            : restoreValue(
                restoring,
                versions.map((each) => getProperty(each, keyword)),
                { ...origin, keyword },
              );
    return value === undefined ? [] : [[keyword, value] as const];
  });
  const item = Object.fromEntries(values) as unknown as TreeItem;
  const { id, definitions } = typed;
  const parents = { left: getItemById(sides.left, id), right: getItemById(sides.right, id) };
  const blocks = { left: parents.left?.definitions, right: parents.right?.definitions };
  return {
    ...item,
    ...(typed.properties && { properties: [] }),
    ...addFields(restoring, item, { parents, owner }),
    ...(definitions && {
      definitions: addFields(restoring, { ...definitions, properties: [] }, { parents: blocks, owner }),
    }),
  };
};

/** An object comes first in the version whose name, and whose query, are those of the source. */
const byStatements = (hasSaid: (statement: Statement) => boolean) => {
  const count = (item: TreeItem): number => [describeName(item), describeQuery(item)].filter(hasSaid).length;
  return (one: TreeItem, other: TreeItem): number => count(other) - count(one);
};

const describeQuery = (view: TreeItem): Statement => ({
  place: joinPlace('', 'selectStatement'),
  value: getProperty(view, 'selectStatement'),
});

/** The field in the version whose primary key is that of the source. */
const findWithKey = (restoring: Restoring, owner: Id, field: TreeItem): TreeItem => {
  const { sides, hasSaid } = restoring;
  const places = getPlacesInSource(restoring, owner);
  const entity = [sides.left, sides.right]
    .map((model) => getItemById(model, owner))
    .find((each) => each && hasSaid(owner, note('primary key', describeKey(each, places))));
  return (entity && findFieldById(entity, field.id)) ?? field;
};

/** The places of an object's fields as the source names them, also of those that one side has moved or deleted. */
const getPlacesInSource = ({ sides, base, fields }: Restoring, owner: Id): Places =>
  new Map(
    [sides.left, sides.right, base].flatMap((model) => {
      const item = getItemById(model, owner);
      return [...(item ? listPlaces(item) : [])].map(([id, place]) => [id, fields.get(id)?.place ?? place] as const);
    }),
  );

const restoreValue = (
  restoring: Restoring,
  values: readonly unknown[],
  { place = '', owner, keyword }: Origin & { readonly keyword: string },
): unknown => {
  const [value, other] = values;
  if (values.length === 2 && isEqual(value, other)) return value;

  const { target, hasSaid, hasToldBoth } = restoring;
  const places = getPlacesInSource(restoring, owner);
  if (values.some(isRows)) {
    const rows = Map.groupBy(
      values.flatMap((list) => (isRows(list) ? list : [])),
      ({ id }) => id,
    );
    const list = (row: Row, isHeld: boolean): readonly Statement[] =>
      listOwnStatements({ [keyword]: [row] }, { target, places, isHeld: () => isHeld }, place);
    // What only one side has read, the other one hasn't deleted. Another version of an index may have other columns.
    const isToldBoth = (row: Row): boolean => list(row, false).some((each) => hasToldBoth(owner, each));
    const isSaid = (row: Row): boolean =>
      list(row, true).every((each) => each.value === undefined || hasSaid(owner, each)) &&
      list(row, false).every((each) => hasToldBoth(owner, each));
    return [...rows.values()].flatMap(([row, twin]) => {
      if (!row || (twin && isEqual(row, twin))) return row ?? [];
      if (!twin) return isToldBoth(row) ? row : [];
      return [row, twin, withoutLosses(row, twin)].find(isSaid) ?? [];
    });
  }
  const at = joinPlace(place, keyword);
  const state = (each: unknown): Statement => ({ place: at, value: withoutIds(each, places) });
  // What only one side has read is news of that side, and nothing that the other one has taken back.
  const isTold = values.length > 1 ? hasToldBoth : hasSaid;
  return (
    values.find((each) => !isBlank(each) && isTold(owner, state(each))) ??
    values.find((each) => each !== undefined && isSilent(keyword, each))
  );
};

/** Whether each side has read another version of the source. Nobody knows which one is newer. */
const isToldApart = ({ hasSaid, hasToldBoth }: Restoring, owner: Id, statements: readonly Statement[]): boolean =>
  statements.length > 1 && statements.every((each) => hasSaid(owner, each) && !hasToldBoth(owner, each));

/** Each side may have deleted another column of an index. */
const withoutLosses = (row: Row, twin: Row): Row => ({
  ...mapValues(row, (value: unknown, keyword) => {
    const others = listRows(getProperty(twin, keyword));
    return Array.isArray(value) ? mapList(value, (part, index) => (isLostPart(part) && others[index]) || part) : value;
  }),
  id: row.id,
});
