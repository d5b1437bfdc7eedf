import { memoizeWith } from '../../common/memoize.ts';
import { isEqual } from '../../common/records.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { isBlank, omit, pick } from '../../model/objects.ts';
import type { Statement } from '../../model/sourceDigest.ts';
import { notesOfType } from '../../model/systemData.ts';
import { listFields } from '../../model/treeWalks.ts';
import { fitUnsized, markUnsized } from '../../modelling/columnTypes/unsizedColumns.ts';
import { typeOf } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { isReference } from '../../modelling/navigation.ts';
import { getShownDefinition } from '../../modelling/references/chains.ts';
import { getHeldType } from '../../modelling/typeMapping/findType.ts';
import { note, noteOfMapping, type ObjectDigest, placeOf, readNotes } from '../reading/objectNotes.ts';
import { isSameInJson } from './compareTypes.ts';
import { tellType } from './describeReplaced.ts';
import { getOnlyValue, isAlternative } from './findPartners.ts';
import type { Joining } from './joining.ts';
import { type Edit, getLabel, keepValues, type Place, type Recording, type Sides } from './keepValues.ts';
import { pairIds } from './pairIds.ts';
import type { PartnerSearch } from './partnersInPlace.ts';
import {
  describeKey,
  describeType,
  getTypeKeywords,
  joinPlace,
  keyMarks,
  listFieldStatements,
  type Places,
  stateType,
} from './statements.ts';

// A source changes only what it says anew. Where it repeats itself, the read item takes over what the model has, so that
// whatever a person has made of it outlasts the merge.

export interface Keeping extends Recording {
  readonly model: Model;
  readonly isKeyNew: boolean;
  readonly tellsSizes: boolean;
  /** Whether the source was last read when the application had other types for the same words. */
  readonly isRemapped: boolean;
  /** The places of the fields on both sides. */
  readonly places: Map<Id, string>;
  /** The object's own definitions, as they were read. */
  readonly definitions: readonly TreeItem[];
}

export const startKeeping = (
  { model, digest, ...search }: PartnerSearch,
  asInFile: TreeItem,
  joining: Joining,
): Keeping => {
  const places = new Map(search.places);
  const hasKey = listFields(asInFile).some(({ primaryKey }) => primaryKey);
  const isKeyNew = hasNewKey(digest, asInFile, places);
  // A schema may just not tell the size that a database has given to a column.
  const isToldBySchema = digest.own.has(placeOf('name')) && !digest.others.has(placeOf('name'));
  return {
    target: joining.target,
    model,
    joining,
    digest,
    isKeyLost: isKeyNew && !hasKey && Boolean(joining.isOfDatabase && joining.isWhole),
    isKeyNew: isKeyNew && !listFields(asInFile).some(({ id, primaryKey }) => primaryKey && joining.awayIds.has(id)),
    tellsSizes: Boolean(joining.isOfDatabase || (joining.isSchema && isToldBySchema)),
    isRemapped: !digest.own.isEmpty && isRemapped(model, joining.source, joining.isOfDatabase, joining.isSchema),
    places,
    edits: [],
    kept: [],
    definitions: asInFile.definitions?.properties ?? [],
  };
};

/** The same for all objects of a file, and the notes of the model may be long. */
const isRemapped = memoizeWith(
  (model: Model, source: string, isOfDatabase: boolean | undefined, isSchema: boolean | undefined): boolean => {
    const { own } = readNotes(model, model.id, { source, isOfDatabase, isSchema });
    return noteOfMapping.value === undefined ? own.has(noteOfMapping.place) : !own.hasSaid(noteOfMapping);
  },
);

/** A source without a key only says something if it had one, and no other source has any. */
const hasNewKey = ({ own, others, hasSaid }: ObjectDigest, asInFile: TreeItem, places: Places): boolean => {
  const key = note('primary key', describeKey(asInFile, places));
  // No source has the key that a container gives its entities.
  if (listFields(asInFile).some((field) => field.primaryKey && !field.containerLevelKey)) return !hasSaid(key);
  return own.has(key.place) && !own.hasSaid(key) && (!others.has(key.place) || others.hasSaid(key));
};

/**
 * Both sides of an object or a field, without what is below it: the read one with the model's values where its source
 * says the same as before, and the model's without those that the source has given and taken back.
 * @returns `hasOwnContent` if a person has given the field a type that has no place for what was read
 */
export const keepField = <Item extends TreeItem>(
  scope: Keeping,
  { own, read }: Sides<TreeItem, Item>,
  above: readonly string[],
): Sides<TreeItem, Item> & { readonly hasOwnContent?: boolean } => {
  const { target, digest, edits } = scope;
  const place = scope.places.get(read.id) ?? '';
  const names = [...above, getName(own)];
  const typePlace = joinPlace(place, 'type');
  const isKnown = digest.has(typePlace);
  const [ownType, type] = [own, read].map((field) => describeType(target, field));
  const isTypeNew = !digest.hasSaid({ place: typePlace, value: type });
  const at = { place, names, isKnown };
  const withOwnType = (item: Item): Item =>
    ({
      ...omit<TreeItem>(item, getTypeKeywords(target, read)),
      ...pick(own, getTypeKeywords(target, own)),
      ...keepNotesOfType(own, read),
    }) as Item;
  // A source without sizes says the same of a column that has got another one since.
  if (isEqual(ownType, type))
    return keepOwnValues(scope, { own, read: read._hasNoSize ? withOwnType(read) : read }, at);
  const { isSchema, namesOwnTypes } = scope.joining;
  if (isSchema && !namesOwnTypes && isSameInJson(target, own, read))
    return keepOwnValues(scope, { own, read: omit(withOwnType(read), ['format', 'pattern']) as Item }, at);

  const isShapeKept = !isReference(own) && !isReference(read) && getHeldType(target, own) === getHeldType(target, read);
  // Places of items name their type, so nobody knows who has chosen another one.
  const isChosen = own.quorvelanMeta?.untoldType !== typeOf(own) && (isKnown || !isAlternative(own as Field));
  const isSaid = (field: TreeItem): boolean => digest.hasSaid(stateType(target, field, place));
  const isOwn = (): boolean => isChosen && !isSaid(own) && !isSaid(withoutGivenSize(scope, own));
  // It can't be told whether the source has changed, or only the application.
  const isPlain = !isReference(read) && !read.properties?.length;
  const isKept = scope.isRemapped && isTypeNew && isKnown && isPlain && isOwn();
  if (isKept) tellType(scope, { own, read }, 'IMPORT___OWN_TYPE', names);
  // No source has the key that a container gives its entities, and people may rename it.
  const isTold = !(read as Field).containerLevelKey || Boolean(read.properties);
  if (
    !isKept &&
    isTold &&
    (isTypeNew || !(isShapeKept || (isRepeated(scope, read) && hasSaidDefinition(scope, { own, read }))))
  ) {
    if (isOwn()) edits.push({ names, itemId: own.id, keyword: 'type', before: ownType });
    // A number of any kind isn't a whole one any more.
    const isWider = scope.tellsSizes && !isReference(own) && typeOf(own) === typeOf(read);
    const over = isWider ? getTypeKeywords(target, own).filter((keyword) => !(keyword in read)) : [];
    return keepOwnValues(scope, { own: omit<TreeItem>(own, over) as TreeItem, read }, at);
  }
  if (isShapeKept) {
    const kept = keepOwnValues(scope, { own, read }, at);
    return { ...kept, read: withOwnType(kept.read) };
  }
  // Links in the file lead to the fields that the model shows in this place.
  pairIds(getShownDefinition(scope.model, own), read, scope.joining);
  scope.joining.idMap[read.id] = own.id;
  const kept = keepOwnValues(scope, { own, read }, at);
  return { own: kept.own, read: withOwnType(kept.read), hasOwnContent: true };
};

/** A field as a source without sizes has told it, if it has the size that such fields get when they are read. */
const withoutGivenSize = ({ target }: Keeping, own: TreeItem): TreeItem => {
  const unsized = markUnsized(target, own as Field, {});
  const [fitted = own] = fitUnsized(target, { definitions: [unsized] }).definitions ?? [];
  return isEqual(omit(fitted, ['_hasNoSize']), own) ? unsized : own;
};

/** The values of an object or a field, without those below it and those of its type. */
const keepOwnValues = <Item extends TreeItem>(
  scope: Keeping,
  { own, read }: Sides<TreeItem, Item>,
  at: Place,
): Sides<TreeItem, Item> => {
  const ofType = [own, read].flatMap((item) => getTypeKeywords(scope.target, item));
  const kept = keepValues({ ...scope, ofType }, { own, read }, at);
  // That of several columns is a row of a list, which is named with all others.
  const { primaryKey, compositePrimaryKey, containerLevelKey } = own as Field;
  if (scope.isKeyLost && primaryKey === true && !compositePrimaryKey && !containerLevelKey)
    scope.kept.push({ name: `${at.names.join('.')} (${getLabel(scope, own, 'primaryKey')})` });
  if (scope.isKeyNew || !at.place) return kept;
  const marks = [...keyMarks];
  return { own: kept.own, read: { ...omit<TreeItem>(kept.read, marks), ...pick(own, marks) } as Item };
};

/**
 * Whether the model lacks an item of a list, or an alternative, that the source has told before. These have no names, so a
 * person has removed or changed it.
 */
export const isRemoved = (scope: Keeping, field: Field): boolean =>
  isAlternative(field) &&
  isRepeated(scope, field) &&
  (field.properties ?? []).every((child) => hasSaidOnlyValue(scope, child));

/** Whether the source says of the field, and of all that is shown below it, what it has said before. */
const isRepeated = (scope: Keeping, read: TreeItem): boolean => {
  const passed = new Set<TreeItem>();
  const isSame = (item: TreeItem): boolean => {
    if (passed.has(item)) return true;
    passed.add(item);
    const definition = indexById(scope.definitions).get(item.ref ?? '');
    return (
      scope.digest.hasSaid(stateType(scope.target, item, scope.places.get(item.id) ?? '')) &&
      [...(item.properties ?? []), ...(definition ? [definition] : [])].every(isSame)
    );
  };
  return isSame(read);
};

/** Where the model shares a definition, the file's one may have got another limit, under the same name. */
const hasSaidDefinition = (
  { target, digest, places, definitions }: Keeping,
  { own, read }: Sides<TreeItem, TreeItem>,
) => {
  const definition = own.refType === 'model' ? indexById(definitions).get(read.ref ?? '') : undefined;
  // Notes only have what was said. A place without a value is news where the source had one.
  const isSaid = (statement: Statement): boolean =>
    statement.value === undefined ? !digest.own.has(statement.place) : digest.hasSaid(statement);
  return !definition || listFieldStatements(target, definition, { places }).every(isSaid);
};

/** Two kinds of documents may differ in nothing but the value that tells which is which. */
const hasSaidOnlyValue = ({ digest, places }: Keeping, field: Field): boolean => {
  const value = getOnlyValue(field);
  const place = joinPlace(places.get(field.id) ?? '', 'enum');
  return value === undefined || digest.hasSaid({ place, value: [value] });
};

const keepNotesOfType = (own: TreeItem, read: TreeItem): Pick<TreeItem, 'quorvelanMeta'> => {
  const notes = { ...omit(read.quorvelanMeta ?? {}, notesOfType), ...pick(own.quorvelanMeta ?? {}, notesOfType) };
  return isBlank(notes) ? {} : { quorvelanMeta: notes };
};

/** The same for an object without fields, such as a container or a relationship. */
export const keepEditsOfRecord = <Item extends object>(
  model: Model,
  { own, read }: Sides<{ readonly id: Id; readonly name?: string }, Item>,
  joining: Joining,
): { readonly read: Item; readonly edits: readonly Edit[] } => {
  const digest = readNotes(model, own.id, joining);
  const edits: Edit[] = [];
  const scope = { target: joining.target, joining, digest, places: new Map<Id, string>(), edits, kept: [] };
  const at = { place: '', names: [getName(own)], isKnown: !digest.isEmpty };
  return { read: keepValues(scope, { own, read }, at).read, edits };
};
