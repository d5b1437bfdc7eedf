import type { Container } from '../../model/container.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';

/** The names in a dotted path. One that has dots itself stands in quotes: a."b.c".d */
export const splitString = (path: string | undefined): readonly string[] => {
  const names: string[] = [];
  let rest = path ? `${path.replace(/\.$/, '')}.` : '';
  while (rest !== '') {
    const match = /^(?:['"`’](?<quoted>.+?)['"`’]\.|(?<plain>[^.]*)\.)/s.exec(rest);
    names.push(match?.groups?.['quoted'] ?? match?.groups?.['plain'] ?? rest);
    rest = match ? rest.slice(match[0].length) : '';
  }

  return names;
};

/** The field that a dotted path of names leads to. Items of arrays are named by their place; choices need no name. */
export const findFieldByName = (
  fields: readonly Field[] | undefined,
  path: string | readonly string[],
): Field | undefined => {
  const [name, ...rest] = typeof path === 'string' ? splitString(path) : path;
  if (name === undefined) return undefined;

  const field = fields?.find((candidate, index) => isNamed(candidate, index, name));
  if (!field) {
    // What is inside of alternatives belongs to the field around them.
    const transparent = (fields ?? []).filter((candidate) => candidate.type === 'choice' || candidate.subschema);
    for (const { properties } of transparent) {
      const found = findFieldByName(properties, [name, ...rest]);
      if (found) return found;
    }
    return undefined;
  }

  return rest.length === 0 ? field : findFieldByName(field.properties, rest);
};

const isNamed = ({ name, code }: Field, index: number, wanted: string): boolean =>
  name === wanted ||
  (Boolean(code) && code === wanted) ||
  (/^(?:\d+|.*\[\d+\].*)$/.test(wanted) && placeIn(wanted) === index);

const placeIn = (name: string): number => Number(/\[(\d+)\]/.exec(name)?.[1] ?? name);

/** The entity that is called like this, in the container of that name where there are several. */
export const findEntityIdByNames = (model: Model, names: readonly string[]): Id | undefined => {
  const [containerName = '', entityName = containerName] = [names[0], names.at(-1)];
  const candidates = (model.collections ?? []).filter(
    ({ code, collectionName }) => code === entityName || collectionName === entityName,
  );
  const container = model.buckets?.find(({ code, name }) => code === containerName || name === containerName);
  const inContainer = container && candidates.find((entity) => isIn(container, entity));

  return (inContainer ?? candidates[0])?.id;
};

const isIn = ({ id, collectionIds }: Container, entity: Entity): boolean =>
  collectionIds ? collectionIds.includes(entity.id) : entity.bucketId === id;
