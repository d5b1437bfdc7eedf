import type { Entity } from '../../model/entity.ts';
import type { Id } from '../../model/ids.ts';
import { mapFieldsBelow } from '../../model/mapFields.ts';
import type { Model } from '../../model/model.ts';
import { omit, ownValue } from '../../model/objects.ts';
import { indexFields } from '../../modelling/fieldIndex.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { isMember } from '../../modelling/keys/documentPaths.ts';
import { print } from '../writing/javaScript.ts';
import { getRenamedPaths } from './pipeline/renamedPaths.ts';

export type NamesOnServer = Readonly<Record<Id, string>>;

export const listFieldNames = (entity: Entity): NamesOnServer =>
  Object.fromEntries(
    [...indexFields(entity).values()].flatMap(({ field }) =>
      isMember(field) ? [[field.id, getNameInDatabase(field)]] : [],
    ),
  );

/** Fields that have another name now than in the documents on the server: the paths there, and those in the model. */
export const listRenamedFields = (model: Model, entity: Entity, names: NamesOnServer = {}): RenamedFields => {
  const old = mapFieldsBelow(entity, (field) => {
    const name = ownValue(names, field.id);
    return name === undefined || name === getNameInDatabase(field) ? field : { ...omit(field, ['code']), name };
  });
  if (old === entity) return new Map();

  const withOnly = (each: Entity): Model => ({ ...model, collections: [each] });
  const paths = getRenamedPaths({ model: withOnly(entity), before: withOnly(old) }, entity.id, () => false);
  return new Map([...paths].flatMap(([path, renamed = path]) => (renamed === path ? [] : [[path, renamed]])));
};

export type RenamedFields = ReadonlyMap<string, string>;

/** A place in a schema: the fields that lead to it, and the keyword that it is the value of. */
export interface SchemaPlace {
  readonly names: readonly string[];
  readonly keyword?: string;
  /** In a list of required fields: the model's name of the one that stands here. */
  readonly requiredName?: string;
}

interface Member {
  /** What the model's schema has in place of the server's key. */
  readonly key: string;
  readonly place: SchemaPlace;
}

/** Goes on to a member of a place in the server's schema. */
export const enterMember = (renamed: RenamedFields, { names, keyword }: SchemaPlace, key: string): Member => {
  const rename = (old: string): string =>
    renamed
      .get([...names, old].join('.'))
      ?.split('.')
      .at(-1) ?? old;
  if (keyword === 'properties') return { key: rename(key), place: { names: [...names, key] } };
  if (keyword !== 'required') return { key, place: { names, keyword: key } };

  const requiredName = rename(String(JSON.parse(key)));
  return { key: print(requiredName), place: { names, requiredName } };
};
