/*
 * Turns a reader's parts into short lines of text: entities first, then definitions, then
 * relationships. Fields are written recursively, while the ends of relationships are id paths that
 * are looked up in a model built just for that.
 */
import { getProperty } from '../model/objects.ts';
import type { ModelParts } from '../formats/reading/reader.ts';
import type { TreeItem } from '../model/field.ts';
import { getFieldPaths } from '../model/relationship.ts';
import { typeOf } from '../modelling/fieldTypes/fieldTypes.ts';
import { getItemByPath } from '../modelling/navigation.ts';

/**
 * Describes the result of a reader, with a line for each entity, definition ("#") and relationship: "order { id!*
 * integer, lines array { object { … } }, customer #person }". "!" means required, "*" a primary key.
 */
export const outlineParts = ({ collections = [], definitions = [], relationships = [] }: ModelParts): string[] => {
  const model = {
    id: 'model',
    appTarget: '',
    modelName: '',
    collections,
    definitions: { id: 'definitions', properties: definitions },
  };
  // Looks up each prefix of a path, so the ids of an entity, a field and its child give
  // "order.lines.id". A step that isn't found becomes "?", and several paths are joined by "+".
  const describeEnd = (end: Parameters<typeof getFieldPaths>[0]): string =>
    getFieldPaths(end)
      .map((path) =>
        path
          .map((_, index) => getItemByPath(model, path.slice(0, index + 1)))
          .flatMap((item) => (item ? (item.collectionName ?? item.name ?? []) : '?'))
          .join('.'),
      )
      .join('+');

  // The child end comes first, as in "order.customerId -> customer.id", although the parent is
  // named first in the data.
  return [
    ...collections.map((entity) => entity.collectionName + outlineChildren(entity)),
    ...definitions.map((definition) => `#${outlineField(definition)}`),
    ...relationships.map(
      ({ parentField, childField, childCardinality, relationshipType }) =>
        `${describeEnd(childField)} ${relationshipType === 'Foreign Master' ? '=>' : '->'} ${describeEnd(parentField)} (${childCardinality})`,
    ),
  ];
};

const outlineChildren = ({ properties = [] }: TreeItem): string =>
  properties.length > 0 ? ` { ${properties.map(outlineField).join(', ')} }` : '';

const outlineField = (field: TreeItem): string => {
  // A choice has no name of its own; the trim below then removes the space before its type.
  const name = field.choice
    ? ''
    : `${field.name ?? ''}${field.required ? '!' : ''}${getProperty(field, 'primaryKey') ? '*' : ''}`;

  return `${name} ${outlineType(field)}`.trim() + outlineChildren(field);
};

const outlineType = (field: TreeItem): string => {
  // Only the last segment counts: "#/definitions/person" gives "#person".
  if (field.type === 'reference') return `#${field.$ref?.split('/').at(-1)}`;
  if (Array.isArray(field.multipleTypes)) return field.multipleTypes.map(outlineType).join('|');

  // An empty mode also falls back to the type, hence "||".
  return String(field.choice ?? (field.mode || typeOf(field)));
};
