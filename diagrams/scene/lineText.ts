import type { Field } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { getFieldPaths, type RelationshipRecord } from '../../model/relationship.ts';
import type { DiagramReader, Scene } from './scene.ts';
import type { SceneBox, SceneLine } from './sceneItems.ts';

type Names = Pick<DiagramReader, 'getTitle' | 'joinsKeys'>;

/** Describes the ends of a line below its name, for people who can't see them: "customers.id → orders.buyer". */
export const getLineText = (
  { name, start, end, relationship, fault }: SceneLine,
  { boxes }: Pick<Scene, 'boxes'>,
  reader: Names,
): string => {
  const byId = indexById(boxes);
  const from = byId.get(start.id);
  const to = byId.get(end.id);
  if (!from || !to) return name;

  const parent = (reader.joinsKeys && describeKeys(from, relationship.parentField, reader)) || undefined;
  const ends = `${parent ?? describeEnd(from, relationship.parentField, reader)} → ${describeEnd(to, relationship.childField, reader)}`;
  return [name, ends, fault].filter(Boolean).join('\n');
};

const describeEnd = ({ title, item }: SceneBox, fields: RelationshipRecord['parentField'], reader: Names): string => {
  const paths = getFieldPaths(fields).map((path) => [title, ...getNames(item, path.slice(1), reader)]);
  return (paths.length > 0 ? paths : [[title]]).map((names) => names.map(quote).join('.')).join(', ');
};

/** Describes the partition key and the sort keys: "orders.customer#orders.date". Undefined if the field is neither. */
const describeKeys = (
  { title, item: { properties = [] } }: SceneBox,
  fields: RelationshipRecord['parentField'],
  reader: Names,
): string | undefined => {
  const keys = [
    ...properties.filter(({ partitionKey }) => partitionKey),
    ...properties.filter(({ sortKey }) => sortKey),
  ];
  const isKey = getFieldPaths(fields).some(([, id]) => keys.some((key) => key.id === id));

  return isKey ? keys.map((key) => `${quote(title)}.${quote(reader.getTitle(key))}`).join('#') : undefined;
};

/** Returns the names on a path. Items of arrays have no names, so their index is used. */
const getNames = (
  { properties = [] }: Pick<Field, 'properties'>,
  [id, ...rest]: IdPath,
  reader: Names,
): readonly string[] => {
  const field = id === undefined ? undefined : indexById(properties).get(id);
  if (!field) return [];
  const name = field.choice || reader.getTitle(field) || `[${properties.indexOf(field)}]`;

  return [name, ...getNames(field, rest, reader)];
};

const quote = (name: string): string => (name.includes(' ') ? `'${name}'` : name);
