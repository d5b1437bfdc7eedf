import { validate as isUuid } from 'uuid';
import type { Sliced } from '../../common/breathe.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { isBlank, isRecord, omit } from '../../model/objects.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { collectIds, replaceIds } from '../../model/replaceIds.ts';
import { digestPlace, listNotedPlaces, placeOfField } from '../../model/sourceDigest.ts';
import { getObjectName } from '../../modelling/labels/objectName.ts';
import type { ModelParts } from '../reading/reader.ts';
import { getIdFromName } from './idFromName.ts';
import type { FileParts } from './importParts.ts';
import { getRelationshipKey } from './joinRelationships.ts';
import { isRow } from './pairIds.ts';
import { getGivenName, getPlaceKey, listPlaces, printSubject } from './statements.ts';

/**
 * What is read gets ids that are made of its names, and not of its file's. So whoever has read the same has the same
 * objects, and a merge knows them, whatever people have made of them since. What the model has already keeps its id: it is
 * found later, and takes the place of what was read.
 */
export function* withIdsFromNames(
  target: TargetConfigs,
  model: Model,
  files: readonly FileParts[],
): Sliced<readonly FileParts[]> {
  const ids = new Map<Id, Id>();
  const idOf = (id: unknown): Id => ids.get(String(id)) ?? String(id);
  const taken = collectIds(model);
  const wasDeleted = createDeletedCheck(model);
  /** A name counts on if its id is taken, or belonged to something that was deleted: what returns is new. */
  const give = (id: Id, makeId: (suffix: string) => Id): void => {
    // Whoever has written a file by hand may have chosen its ids.
    if (taken.has(id) || ids.has(id) || !isUuid(id)) return;
    let made = makeId('');
    // Nearly all that is read again has its first id in the model, so the notes needn't be searched for the next ones.
    for (let count = 2; taken.has(made) || (count === 2 && wasDeleted(made)); count += 1) made = makeId(` ${count}`);
    taken.add(made);
    ids.set(id, made);
  };
  const nameContent = (object: TreeItem, content: object, { objectId, path }: Place): void => {
    for (const [keyword, value] of Object.entries(content)) {
      if (typeof value !== 'object' || keysOfOthers.has(keyword)) continue;
      for (const entry of Array.isArray(value) ? value : [value]) {
        if (!isRecord(entry)) continue;
        const nameRow = (): string => {
          if (!isRow(entry)) return '';
          if (keyword === 'properties') return `/${getPlaceKey(entry as unknown as Field)}`;
          if (keyword === 'definitions') return '#';
          const name = getGivenName(target, entry) ?? printSubject(entry, { target, places: listPlaces(object) });
          return ` ${keyword} ${name}`;
        };
        const place = path + nameRow();
        if (isRow(entry)) give(entry.id, (suffix) => getIdWithin(objectId, place + suffix));
        nameContent(object, entry, { objectId, path: place });
      }
    }
  };
  for (const { parts } of files) {
    if (parts.hasLastingIds) continue;
    for (const list of lists) {
      for (const item of (parts[list] ?? []) as readonly TreeItem[]) {
        const container = indexById(parts.buckets).get(item.bucketId ?? '');
        const path =
          list === 'relationships'
            ? [getRelationshipKey(item as RelationshipRecord, idOf)]
            : [container, item].map((each) => (each ? getObjectName(each, 'technical') : ''));
        const firstId = getIdFromName(model, list, path);
        const makeId = (suffix: string): Id =>
          suffix ? getIdFromName(model, list, [...path.slice(0, -1), `${path.at(-1)}${suffix}`]) : firstId;
        // A migration has tables of the model, under their ids.
        const objectId = taken.has(item.id) && isUuid(item.id) ? item.id : firstId;
        give(item.id, makeId);
        nameContent(item, item, { objectId, path: '' });
        yield;
      }
    }
  }
  if (ids.size === 0) return files;

  const find = (id: Id): Id | undefined => ids.get(id);
  const named: FileParts[] = [];
  for (const file of files) {
    const parts: [string, unknown][] = [];
    for (const [list, value] of Object.entries(file.parts)) {
      parts.push([list, replaceIds(find, value)]);
      yield;
    }
    const { ownWords, serverPlaces, ...others } = file;
    named.push({
      ...replaceIds(find, omit<typeof others>(others, ['parts']) as FileParts),
      parts: Object.fromEntries(parts) as ModelParts,
      ownWords,
      serverPlaces: serverPlaces && new Map([...serverPlaces].map(([id, places]) => [idOf(id), places])),
    });
  }
  return named;
}

interface Place {
  readonly objectId: Id;
  readonly path: string;
}

/** Whatever names others comes behind them. */
const lists = [
  'definitions',
  'buckets',
  'altered',
  'collections',
  'views',
  'relationships',
  'graphConnections',
  'diagramViews',
] as const satisfies readonly (keyof ModelParts)[];

/** Where data come from, and what the application notes, names others by their ids. */
const keysOfOthers: ReadonlySet<string> = new Set(['sources', 'quorvelanMeta']);

/** The same path always gives the same id. Tables have many columns, for which `getIdFromName` would take too long. */
const getIdWithin = (objectId: Id, path: string): Id => {
  let [one, other] = [1, 2];
  for (let index = 0; index < path.length; index += 1) {
    const code = path.charCodeAt(index);
    one = Math.imul(one ^ code, 0x5bd1e995);
    one ^= one >>> 15;
    other = Math.imul(other ^ code, 0x85ebca6b);
    other ^= other >>> 13;
  }
  const digits = [one, other].map((hash) => (hash >>> 0).toString(16).padStart(8, '0')).join('');
  return objectId.slice(0, -12) + digits.slice(2, 14);
};

/** Creates a check whether something had this id that a source has told of, and that isn't in the model any more. */
const createDeletedCheck = (model: Model): ((id: Id) => boolean) => {
  const sourceDigests = model.quorvelanMeta?.sourceDigests ?? {};
  if (isBlank(sourceDigests)) return () => false;

  let places: ReadonlySet<string> | undefined;
  return (id) =>
    Object.hasOwn(sourceDigests, id) || (places ??= listNotedPlaces(model)).has(digestPlace(placeOfField(id)));
};
