import { getText } from '../../config/texts/getText.ts';
import { memoize } from '../../common/memoize.ts';
import type { Entity } from '../../model/entity.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { findByDocumentNames } from '../../modelling/keys/documentPaths.ts';
import { commentLines } from '../writing/comments.ts';
import { statement } from '../writing/javaScript.ts';
import type { ScriptJob } from '../writing/writer.ts';
import { listRenamedFields, type RenamedFields } from './namesOnServer.ts';
import { printCollection } from './shellValues.ts';
import { getOnServer } from './validatorOnServer.ts';

export const writeNote = ({ warn }: ScriptJob, note: string, ...statements: readonly string[]): string => {
  warn?.(note);
  return [note, ...statements].map((text) => commentLines(text)).join('\n');
};

export const getRenamedFields = (model: Model, entity: Entity): RenamedFields =>
  listRenamedFields(model, entity, getOnServer(entity)?.fieldNames);

interface Place {
  readonly databaseName: string;
  readonly name: string;
}

/**
 * Where the server has a collection that has got another name or another database since it was read. A copy of it isn't
 * that collection.
 */
export const findOldPlace = (model: Model, entity: Entity): Place | undefined => {
  const old = getPlaceOnServer(model, entity);
  const isMoved = old && toKey(old) !== toKey(getPlace(model, entity));
  return isMoved && findOwners(model).get(toKey(old)) === entity.id ? old : undefined;
};

/** Which collection each place belongs to: the one that is there, or the first that was. */
const findOwners = memoize((model: Model): ReadonlyMap<string, Id> => {
  const { collections = [] } = model;
  const places = [getPlace, getPlaceOnServer].flatMap((find) =>
    collections.flatMap((entity) => {
      const place = find(model, entity);
      return place ? [[toKey(place), entity.id] as const] : [];
    }),
  );
  // The first one of a place counts.
  return new Map(places.toReversed());
});

const toKey = ({ databaseName, name }: Place): string => JSON.stringify([databaseName, name]);

const getPlace = ({ buckets }: Model, entity: Entity): Place => ({
  databaseName: getNameInDatabase(indexById(buckets).get(entity.bucketId ?? '') ?? {}),
  name: getNameInDatabase(entity),
});

const getPlaceOnServer = (model: Model, entity: Entity): Place | undefined => {
  const { name, databaseName = getPlace(model, entity).databaseName } = getOnServer(entity) ?? {};
  return name === undefined ? undefined : { databaseName, name };
};

export const noteOldPlace = (job: ScriptJob, entity: Entity, old: Place): string => {
  const place = getPlace(job.model, entity);
  if (old.databaseName === place.databaseName)
    return writeNote(
      job,
      getText('SCRIPTS___RENAMED_COLLECTION', { name: place.name, oldName: old.name }),
      statement(`${printCollection(old.name)}.renameCollection`, place.name),
    );

  const [from, to] = [old, place].map(({ databaseName, name }) => `${databaseName}.${name}`) as [string, string];
  return writeNote(
    job,
    getText('SCRIPTS___RENAMED_COLLECTION', { name: to, oldName: from }),
    statement('db.adminCommand', { renameCollection: from, to }),
  );
};

/** The server refuses to change documents that lack a required field, also if they have it under its old name. */
export const noteRenamedFields = (job: ScriptJob, entity: Entity, nameOnServer: string): string | undefined => {
  const all = getOnServer(entity)?.name === nameOnServer ? [...getRenamedFields(job.model, entity)] : [];
  const renamed = all
    .map(([path, now]) => ({ path: path.split('.'), now: now.split('.') }))
    .filter(({ path, now }) => path.at(-1) !== now.at(-1));
  if (renamed.length === 0) return undefined;

  const name = getNameInDatabase(entity);
  const fields = renamed.map(({ path, now }) => `"${path.join('.')}" (now "${now.join('.')}")`).join(', ');
  return writeNote(
    job,
    getText('SCRIPTS___RENAMED_FIELDS', { name, fields }),
    ...writeRenames(
      name,
      renamed.filter(({ now }) => !isInArray(entity, now)),
    ),
  );
};

interface Renamed {
  readonly path: readonly string[];
  readonly now: readonly string[];
}

/**
 * Inner fields come first, since a command can't rename a field and what is in it. Neither the old validator nor the new
 * one takes all documents on the way.
 */
const writeRenames = (collection: string, renamed: readonly Renamed[]): readonly string[] =>
  [...Map.groupBy(renamed, ({ path }) => path.length)]
    .toSorted(([a], [b]) => b - a)
    .map(([, fields]) => {
      const $rename = new Map(
        fields.map(({ path, now }) => [path.join('.'), [...path.slice(0, -1), now.at(-1)].join('.')]),
      );
      const updates = [{ q: {}, u: { $rename }, multi: true }];
      return statement('db.runCommand', { update: collection, updates, bypassDocumentValidation: true });
    });

/** `$rename` can't enter arrays. */
const isInArray = (entity: Entity, names: readonly string[]): boolean =>
  names.slice(1).some((_, index) => findByDocumentNames(entity, names.slice(0, index + 1))?.type === 'array');
