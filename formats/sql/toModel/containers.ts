import type { DdlProperties, ParsedDdl } from '../parsedDdl.ts';
import type { Container } from '../../../model/container.ts';
import { getNewGuid, type Id } from '../../../model/ids.ts';
import { listRows, omit, pick, textOf } from '../../../model/objects.ts';
import { withNote } from '../../../model/systemData.ts';
import { getNewContainer } from '../../../modelling/items/newEntities.ts';
import { getWrittenDialect } from '../../../config/writtenDialect.ts';
import { findDialectOf } from '../dialectNames.ts';
import { type Conversion, leaveOut } from './conversion.ts';
import { countLostOptions } from './lostOptions.ts';
import { type Descriptors, findGroup, fitValues, getDescriptors } from './fitValues.ts';

export interface Containers {
  readonly buckets: readonly Container[];
  readonly findId: (schemaName: string | undefined) => Id | undefined;
}

/** A container for each schema that is created or not empty, with its routines and sequences. */
export const convertSchemas = (
  conversion: Conversion,
  members: readonly { readonly schemaName?: string | undefined }[],
): Containers => {
  const { target, parsed, dialect } = conversion;
  const descriptors = getDescriptors(target, 'bucket');
  const nameOf = (schemaName: string | undefined): string => schemaName || (dialect.defaultSchemaName ?? '');
  const { functions, procedures } = parsed;
  // Whether a sequence is needed. PostgreSQL's serial columns have one, but count by themselves in the databases that
  // scripts are written for.
  const isNeeded = (sequence: DdlProperties): boolean =>
    !getWrittenDialect(target) || listRows(sequence['ownedByColumn']).length === 0;
  const sequences = parsed.sequences.filter(isNeeded);

  const schemas = new Map<string, { readonly id: Id; readonly name: string; readonly data: Record<string, unknown> }>();
  const enter = (schemaName: string | undefined) => {
    const name = nameOf(schemaName);
    const schema = schemas.get(name.toLowerCase()) ?? { id: getNewGuid(), name, data: {} };
    schemas.set(name.toLowerCase(), schema);
    return schema;
  };
  const used = new Set(members.map(({ schemaName }) => enter(schemaName)));
  for (const { name, isCreated, data } of parsed.schemas) {
    const schema = enter(name);
    Object.assign(schema.data, data);
    if (isCreated) used.add(schema);
  }
  for (const [keyword, objects] of Object.entries({ functions, procedures, sequences })) {
    for (const object of objects) ((enter(object.schemaName).data[keyword] ??= []) as DdlProperties[]).push(object);
  }

  const nameInTarget = findDialectOf(target)?.defaultSchemaName;
  const buckets = [...schemas.values()].flatMap((schema) => {
    const { id, name, data } = schema;
    const lists = placeLists(conversion, data, descriptors);
    const hasObjects = Object.keys(lists).length > 0;
    if (name ? !hasObjects && !used.has(schema) : !hasObjects) {
      schemas.delete(name.toLowerCase());
      return [];
    }
    const values = fitValues({ ...omit(data, Object.keys(objectLists)), ...lists }, descriptors);
    for (const [place, sequence] of listRows(lists['sequences']).entries()) {
      countLostOptions(conversion, sequence, listRows(values['sequences'])[place] ?? {});
    }
    countLostOptions(conversion, pick(data, ['transient']), values);
    const ownName = name || nameInTarget;
    const names = ownName && { name: ownName, code: getNameInDatabase(ownName, values) };
    return [getNewContainer({ target, id, data: { ...values, ...names }, model: conversion.model })];
  });
  const lostFunctions = findLostFunctions(parsed, descriptors).map(
    ({ schemaName, name }) => `${nameOf(schemaName)}.${String(name)}`,
  );
  const [first, ...others] = buckets;
  return {
    buckets: first ? [withNote(first, 'lostFunctions', [...new Set(lostFunctions)]), ...others] : buckets,
    findId: (schemaName) => schemas.get(nameOf(schemaName).toLowerCase())?.id,
  };
};

/** Of the schemas `dbo` of two databases, the second is called `B.dbo` in the model, but not in its database. */
const getNameInDatabase = (name: string, { databaseName }: DdlProperties): string => {
  const start = `${textOf(databaseName) ?? ''}.`;
  return start.length > 1 && name.toLowerCase().startsWith(start.toLowerCase()) ? name.slice(start.length) : name;
};

/** Functions that tables or views call, and that the target has no place for. Scripts of the model don't create them. */
const findLostFunctions = ({ functions, tableList, views }: ParsedDdl, descriptors: Descriptors) => {
  if (functions.length === 0 || findGroupOf('functions', descriptors)) return [];
  const calls = JSON.stringify([tableList, views]).matchAll(/(?<![\w$])([\w$]+)[\\"`\]]* ?\(/g);
  const called = new Set([...calls].map(([, name = '']) => name.toLowerCase()));
  return functions.filter(({ name }) => called.has(String(name).toLowerCase()));
};

/** Tablespaces and users, which belong to no schema. */
export const getModelProperties = (conversion: Conversion): DdlProperties => {
  const { tablespaces, users } = conversion.parsed;
  const descriptors = getDescriptors(conversion.target, 'model');
  return fitValues(placeLists(conversion, { tablespaces, users }, descriptors), descriptors);
};

const placeLists = (conversion: Conversion, data: DdlProperties, descriptors: Descriptors): DdlProperties => {
  const lists: Record<string, unknown> = {};
  for (const [keyword, [what]] of Object.entries(objectLists)) {
    const objects = listRows(data[keyword]).map(withName);
    const group = findGroupOf(keyword, descriptors);
    if (group && objects.length > 0) lists[group] = objects;
    else for (const { name } of objects) leaveOut(conversion, what, name);
  }
  return lists;
};

/** The target's own keyword for such a list. */
const findGroupOf = (keyword: string, descriptors: Descriptors): string | undefined =>
  findGroup(descriptors, [keyword, ...(objectLists[keyword]?.slice(1) ?? [])]);

/** Some targets have a special keyword for the name of a sequence or a synonym, and dialects for the size of its cache. */
const withName = (object: DdlProperties): DdlProperties => ({
  name: object['sequenceName'] ?? object['synonymName'],
  ...(typeof object['cache'] === 'number' && { cacheValue: object['cache'] }),
  ...object,
});

/** The kinds of objects in each list, and other keywords under which targets store the same. */
const objectLists: Readonly<Record<string, readonly [string, ...string[]]>> = {
  functions: ['function', 'UDFs', 'Functions'],
  procedures: ['procedure', 'Procedures'],
  sequences: ['sequence'],
  synonyms: ['synonym'],
  stages: ['stage'],
  tags: ['tag'],
  fileFormats: ['file format'],
  tablespaces: ['tablespace'],
  users: ['user'],
};
