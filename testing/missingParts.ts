import { getDifferenceResolution } from '../compare/visual/decisions.ts';
import type { ComparedRow, Comparison, Decisions } from '../compare/visual/comparison.ts';
import { getOwnRows } from '../compare/visual/rows.ts';
import { canShareChildren } from '../compare/visual/typeChanges.ts';
import type { TargetConfigs } from '../config/target.ts';
import type { Field, TreeItem } from '../model/field.ts';
import type { Id, IdPath } from '../model/ids.ts';
import { indexById } from '../model/indexById.ts';
import { mapFields } from '../model/mapFields.ts';
import type { Model } from '../model/model.ts';
import { isEqual } from '../common/records.ts';
import { getProperty, omit } from '../model/objects.ts';
import { relationshipLinkKeys } from '../model/propertyRoles.ts';
import { isAddedInReference } from '../model/referenceDiff.ts';
import { getFieldPaths } from '../model/relationship.ts';
import { getContainerKeyMarks } from '../modelling/convert/containerKeys.ts';
import { getShownItem } from '../modelling/edits/shownItems.ts';
import { getItemById, getItemPathById } from '../modelling/fieldIndex.ts';
import { isReference, isThere } from '../modelling/navigation.ts';
import { resolveEntityReferenceDiff } from '../modelling/references/polyglot.ts';
import { isForeignReference } from '../modelling/references/referenceKinds.ts';
import { collectIds } from '../model/replaceIds.ts';
import { getCopyId } from '../modelling/polyglot/separateObjects.ts';
import { getShownIds } from '../modelling/references/shownIds.ts';
import { resetEntityKeys } from '../modelling/keys/fieldKeys.ts';
import { findKeyInDocument } from '../modelling/keys/documentPaths.ts';
import { getKeyLinksOf } from '../modelling/keys/keyLinks.ts';

interface Merged {
  readonly comparison: Comparison;
  readonly decisions: Decisions;
  readonly merged: Model;
  /** What a person is asked about before this is saved. */
  readonly asked?: ReadonlySet<Id>;
}

/**
 * Names what is missing in a merged model: what both sides have, what one side has and was taken, and whatever hangs on
 * that.
 */
export const findMissing = ({ comparison, decisions, merged, asked = new Set() }: Merged): readonly string[] => {
  const { target, left, right, root } = comparison;
  const [own, other, now] = [left.model, right.model, merged].map(listFields);
  const taken = collectTaken(comparison, decisions);
  // What another model defines is shown from there, and may have the ids of something else.
  const foreign = collectIds([merged.vodaravoDefinitions, merged.externalDefinitions]);
  const isOwed = (id: Id): boolean =>
    !foreign.has(id) && !asked.has(id) && (taken.has(id) || (own!.has(id) && other!.has(id)));
  // What the model has twice has other ids in one place.
  const holders = [
    '',
    ...[...(merged.collections ?? []), ...(merged.definitions?.properties ?? [])].map(({ id }) => id),
  ];
  // A field that was cut may have been pasted into a view.
  const inViews = collectIds(merged.views);
  const isPresent = (id: Id): boolean =>
    now!.has(id) || inViews.has(id) || holders.some((holderId) => now!.has(getCopyId(id, holderId)));
  // Whoever has refused it in the only place, or in both, was asked.
  const refused = collectRefused(root, decisions);
  const isLetGo = (id: Id): boolean =>
    (refused.left.has(id) || !own!.has(id)) && (refused.right.has(id) || !other!.has(id));
  const fields = [...new Set([...own!.keys(), ...other!.keys()])].filter(
    (id) => isOwed(id) && !isPresent(id) && !isLetGo(id),
  );
  const shownBy = new Map((merged.collections ?? []).map((entity) => [entity.id, getShownIds(merged, entity)]));
  // Definitions themselves can't be linked, nor can fields behind two references.
  const linkable = listFields({ ...merged, definitions: undefined } as Model);
  const isReferring = (id: Id): boolean => isReference(indexById(merged.definitions?.properties).get(id));
  const isShown = (path: IdPath): boolean => {
    const [entityId = '', ...below] = path;
    const fieldId = below.at(-1) ?? '';
    if (linkable.has(fieldId)) return true;
    // What another model defines may be shown in several places, each with columns of its own.
    if (foreign.has(fieldId)) return shownBy.has(entityId) && isThere(merged, path);
    return below.every((id) => (shownBy.get(entityId)?.has(id) ?? false) && !isReferring(id));
  };
  return [
    ...fields.map((id) => `field ${own!.get(id) ?? other!.get(id)}`),
    ...findMissingEnds(comparison, merged, { isOwed, isShown }),
    ...findMissingColumns(comparison, merged, { isOwed, isShown }),
    ...findShortened(target, [left.model, right.model], merged),
    ...findSilenced(comparison, merged),
    ...findDropped(comparison, merged),
  ];
};

/**
 * What one side has written about a field, whatever the other one has made of it. A decision about its place says nothing
 * about that.
 */
const findSilenced = ({ base, left, right, differences }: Comparison, merged: Model): readonly string[] => {
  if (!base) return [];
  const [before, own, other, now] = [base.model, left.model, right.model, merged].map((model) => {
    const found = new Map<Id, { readonly place: string; readonly text: string }>();
    const visit = (item: TreeItem, above: string): void => {
      for (const field of [...(item.properties ?? []), ...(item.definitions?.properties ?? [])]) {
        found.set(field.id, {
          place: above,
          text: [field.refDescription, field.referenceDiff?.['description'], field.description]
            .filter(Boolean)
            .join('\n'),
        });
        visit(field, `${above}/${field.id}`);
      }
    };
    for (const each of [...(model.collections ?? []), ...(model.definitions ? [model.definitions] : [])])
      visit(each, each.id);
    return found;
  });
  const conflicts = new Set(differences.flatMap(({ isConflict, item }) => (isConflict ? item.id : [])));
  return [...now!].flatMap(([id, { text }]) => {
    const [former, ours, theirs] = [before!.get(id), own!.get(id), other!.get(id)];
    if (!former || !ours || !theirs || (ours.place === theirs.place && conflicts.has(id))) return [];
    const changed = [ours, theirs].filter((each) => each.text !== former.text);
    return changed.length === 1 && !text.includes(changed[0]!.text)
      ? [`description of ${id}: ${text}, not ${changed[0]!.text}`]
      : [];
  });
};

/** What one side has added to a field that stands in another place, or became a definition, on the other one. */
const findDropped = ({ target, base, left, right }: Comparison, merged: Model): readonly string[] => {
  if (!base) return [];
  const former = collectIds(base.model);
  const present = collectIds(merged);
  const sides = [
    [left.model, right.model],
    [right.model, left.model],
  ] as const;
  return sides.flatMap(([own, other]) => {
    const dropped: string[] = [];
    mapFields(own, (field, { parent }) => {
      const [before, there, now] = [base.model, other, merged].map((model) => getItemById(model, parent.id));
      // What stands for a definition of this model is decided as a whole. For one of another model, it can have more.
      const isForeign = isForeignReference(now, merged);
      const isWhole = indexById(own.collections).has(parent.id) && !isForeign;
      if (isWhole || former.has(field.id) || present.has(field.id) || !before || !there || !now) return field;

      const isMoved = !isEqual(getPlace(own, parent.id), getPlace(other, parent.id));
      const isDefined = isReference(there) && !former.has(there.ref ?? '');
      const holder = resolveEntityReferenceDiff({ model: merged, reference: now });
      const isHeld = holder?.properties?.some(({ name }) => name === field.name);
      const hasRoom = holder && !isReference(holder) && canShareChildren(target, holder, parent);
      if ((isMoved || isDefined) && hasRoom && !isHeld) dropped.push(`${field.name} in ${parent.name}`);
      return field;
    });
    return dropped;
  });
};

const getPlace = ({ collections }: Model, id: Id): IdPath => getItemPathById(id, collections);

interface Owed {
  readonly isOwed: (id: Id) => boolean;
  /** Whether the merged model still has the field at the end of a path: only then can it be linked. */
  readonly isShown: (path: IdPath) => boolean;
}

/** The fields of entities, edges and definitions, with their names. */
const listFields = (model: Model): ReadonlyMap<Id, string> => {
  const found = new Map<Id, string>();
  const visit = (
    { properties = [], definitions, referenceDiff }: TreeItem,
    above: string,
    isDifference = false,
  ): void => {
    for (const field of [...properties, ...(definitions?.properties ?? [])]) {
      const name = `${above}/${field.name ?? ''}`;
      // The differences of a derived item name fields of its definition, and have those that it has in addition.
      const isOwn = !isDifference || isAddedInReference(field);
      if (isOwn) found.set(field.id, name);
      visit(field, name, !isOwn);
    }
    if (referenceDiff) visit(referenceDiff as TreeItem, above, true);
  };
  for (const entity of model.collections ?? []) visit(entity, entity.collectionName ?? '');
  for (const edge of model.graphConnections ?? []) visit(edge, String(edge.name));
  if (model.definitions) visit(model.definitions, 'definitions');
  return found;
};

/** All that stands in what only one side has there, and was taken. */
const collectTaken = (
  { target, root, base, left, right, differences }: Comparison,
  decisions: Decisions,
): ReadonlySet<Id> => {
  const taken = new Set<Id>();
  const asked = new Set(differences.map(({ item }) => item.id));
  const haveBoth = (id: Id): boolean => [left, right].every(({ model }) => getItemById(model, id));
  /** Keys and relationships of a field end when it moves to another entity. */
  const withoutLinks = (item: TreeItem | undefined): TreeItem | undefined =>
    item &&
    omit(resetEntityKeys(item as Field), [...relationshipLinkKeys, ...getContainerKeyMarks(target, item as Field)]);
  /** What only one side has changed in an object, by deleting it there, is gone wherever that object stands. */
  const isDeletedIn = (holder: TreeItem, field: TreeItem): boolean =>
    base !== undefined &&
    !asked.has(field.id) &&
    isEqual(withoutLinks(getItemById(base.model, field.id)), withoutLinks(field)) &&
    haveBoth(holder.id) &&
    !haveBoth(field.id);
  const collect = (item: TreeItem | undefined): void => {
    if (!item) return;
    taken.add(item.id);
    collect(item.definitions);
    for (const field of item.properties ?? []) if (!isDeletedIn(item, field)) collect(field);
  };
  /** What the other side has deleted in it is decided by itself. */
  const leaveOutRefused = (row: ComparedRow): void => {
    for (const below of getOwnRows(row)) {
      const isAsked = below.types.length > 0 && below.elsewhere === undefined;
      if (isAsked && !getDifferenceResolution(decisions, below))
        collectIds(below.item).forEach((id) => taken.delete(id));
      else leaveOutRefused(below);
    }
  };
  const visit = (row: ComparedRow): void => {
    const { left, right, category, movedTo, types, goesWith } = row;
    // Copies of definitions of other files are dropped when nothing refers to them any longer.
    if (movedTo !== undefined || row.heading === 'externalDefinitions') return;
    const isOneSided = category !== 'heading' && !(left && right);
    if (isOneSided && (types.length > 0 || goesWith)) {
      if (getDifferenceResolution(decisions, row)) {
        collect(left ?? right);
        leaveOutRefused(row);
      }
      return;
    }
    // What is in a definition of another model may be chosen, and the reference to it not.
    if (!row.stored) getOwnRows(row).forEach(visit);
  };
  visit(root);
  return taken;
};

/** What lies in objects that weren't taken, by the side that has it there. */
const collectRefused = (
  root: ComparedRow,
  decisions: Decisions,
): Readonly<Record<'left' | 'right', ReadonlySet<Id>>> => {
  const refused = { left: new Set<Id>(), right: new Set<Id>() };
  const visit = (row: ComparedRow): void => {
    const { category, left, right, types, goesWith } = row;
    if (category === 'heading' || (left && right)) getOwnRows(row).forEach(visit);
    else if ((types.length > 0 || goesWith) && !getDifferenceResolution(decisions, row)) {
      const { properties, definitions } = left ?? right ?? {};
      // An object with a row of its own could have been taken there.
      collectIds(goesWith ? [left, right] : [properties, definitions], refused[left ? 'left' : 'right']);
    }
  };
  visit(root);
  return refused;
};

const findMissingEnds = ({ left, right }: Comparison, merged: Model, { isOwed, isShown }: Owed): readonly string[] => {
  const [own, other, now] = [left.model, right.model, merged].map(({ relationships }) => indexById(relationships));
  const ids = new Set([left, right].flatMap(({ model }) => model.relationships?.map(({ id }) => id) ?? []));
  return [...ids].flatMap((id) => {
    const sides = [own!.get(id), other!.get(id)];
    const ends = sides.flatMap((each) => [each?.parentField, each?.childField].flatMap(getFieldPaths));
    // Those of a derived model follow their source.
    const isDerived = sides.some((each) => getProperty(each, 'refType') === 'vodaravo');
    if (isDerived || (!isOwed(id) && !sides.every(Boolean))) return [];
    const present = now!.get(id);
    if (!ends.every(isShown)) return [];
    const name = `relationship ${sides[0]?.name ?? sides[1]?.name}`;
    if (!present) return [name];
    const had = sides.filter(Boolean).every((each) => getFieldPaths(each!.parentField).length > 0);
    return had && getFieldPaths(present.parentField).length === 0 ? [`${name} without fields`] : [];
  });
};

const findMissingColumns = (
  { left, right }: Comparison,
  merged: Model,
  { isOwed, isShown }: Owed,
): readonly string[] => {
  const list = ({ views = [] }: Model) =>
    new Map(
      views.flatMap((view) =>
        (view.properties ?? []).flatMap(({ id, refIdPath, name }) =>
          refIdPath
            ? [[id, { name: `column ${view.name}/${name}`, path: refIdPath as IdPath, view: view.id }] as const]
            : [],
        ),
      ),
    );
  const [own, other] = [left.model, right.model].map(list);
  const views = indexById(merged.views);
  const present = collectIds(merged.views);
  return [...new Map([...own!, ...other!])].flatMap(([id, { name, path, view }]) =>
    (isOwed(id) || (own!.has(id) && other!.has(id))) && isShown(path) && views.has(view) && !present.has(id)
      ? [name]
      : [],
  );
};

/** Keys and indexes that neither side has so. */
const findShortened = (target: TargetConfigs, sides: readonly Model[], merged: Model): readonly string[] =>
  (merged.collections ?? []).flatMap((entity) => {
    const listLinks = (model: Model) => {
      const item = indexById(model.collections).get(entity.id);
      return item ? [...getKeyLinksOf(target, getShownItem(model, item))] : [];
    };
    // Copies have ids of their own, each by the entity or the definition that it is in.
    const holders = ['', entity.id, ...(merged.vodaravoDefinitions?.properties?.map(({ id }) => id) ?? [])];
    const originals = new Map(
      sides
        .flatMap(listLinks)
        .flatMap(([id, places]) => [id, ...places.map(({ groupItemId = '' }) => groupItemId)])
        .flatMap((id) => holders.map((holder) => [getCopyId(id, holder), id] as const)),
    );
    type Print = (model: Model, keyId: Id, path?: IdPath) => string;
    const printId: Print = (_, id) => originals.get(id) ?? id;
    // A definition that one side has written out has other ids there, but the same names.
    const printNames: Print = (model, keyId, path) =>
      findKeyInDocument(model, indexById(model.collections).get(entity.id) ?? entity, { keyId, path })?.names.join(
        '.',
      ) ?? keyId;
    const listKeys = (model: Model, print: Print): ReadonlyMap<string, string> => {
      const parts = listLinks(model).flatMap(([fieldId, places]) =>
        places
          .filter(({ path, logicType }) => path.length === 1 && logicType !== 'propertySourceInput')
          .map(({ parentFieldKeyword, groupItemId = '', fieldKeyword = '', keyPath }) => ({
            key: `${parentFieldKeyword} ${originals.get(groupItemId) ?? groupItemId} ${fieldKeyword}`,
            field: print(model, fieldId, keyPath),
          })),
      );
      return new Map(
        [...Map.groupBy(parts, ({ key }) => key)].map(([key, rows]) => [
          key,
          rows
            .map(({ field }) => field)
            .toSorted()
            .join(),
        ]),
      );
    };
    const formers = sides.map((side) => listKeys(side, printId));
    const names = listKeys(merged, printNames);
    return [...listKeys(merged, printId)].flatMap(([key, ids]) =>
      formers.some((former) => former.get(key) === ids) ||
      sides.some((side) => listKeys(side, printNames).get(key) === names.get(key))
        ? []
        : [`${entity.collectionName}: ${key}: ${ids}, not ${formers.map((former) => former.get(key)).join(' or ')}`],
    );
  });
