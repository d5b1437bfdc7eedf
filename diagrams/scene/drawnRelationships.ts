import type { Entity } from '../../model/entity.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import type { RelationshipRecord, RelationshipStyles } from '../../model/relationship.ts';
import { isSwitchedOn } from '../layout/displayOptions.ts';
import { isStacked, type NestedLayout } from '../layout/nesting.ts';
import type { BoxOptionEntry, DisplayOptions } from '../../model/layout.ts';
import { findReferenceLines } from './referenceLines.ts';

/**
 * The meaning of a line. Only relationships have marks at their ends and can be shaped by hand. The line of an edge
 * with a box runs through that box, a reference leads to its definition, and the others show nested entities.
 */
export type LineRole = 'relationship' | 'graphConnection' | 'reference' | 'nested' | 'subclass' | 'superclass';

interface DrawnRequest {
  readonly model: Pick<Model, 'collections' | 'relationships' | 'graphConnections'>;
  /** Whether an object has a box on the diagram. */
  readonly isShown: (id: Id) => boolean;
  readonly displayOptions?: DisplayOptions | undefined;
  /** The target's term for entities inside of others. */
  readonly nesting?: 'nested' | 'subclass' | undefined;
  readonly nestedLayout?: NestedLayout | undefined;
  readonly drawsReferences?: boolean | undefined;
  /** The options of lines to subclasses, for which there are no relationships. */
  readonly options?: readonly BoxOptionEntry[] | undefined;
}

/**
 * Returns everything that a diagram shows as a line in the form of relationships. Unchanged ones stay the same records.
 */
export const getDrawnRelationships = (request: DrawnRequest): readonly RelationshipRecord[] => {
  const { model, isShown, displayOptions, nesting } = request;
  const { relationships = [], collections = [] } = model;
  const edges = indexById(model.graphConnections);
  const shown = isSwitchedOn(displayOptions, 'hideForeignMaster')
    ? relationships.filter(({ relationshipType }) => relationshipType !== 'Foreign Master')
    : relationships;
  const drawn =
    edges.size > 0
      ? shown.flatMap((relationship) =>
          edges.has(relationship.id) && isShown(relationship.id) ? getEdgeLines(relationship) : [relationship],
        )
      : shown;
  if (request.drawsReferences) return [...drawn, ...getReferenceLines(collections)];
  if (!nesting) return drawn;

  return [...drawn, ...collections.flatMap((entity) => getShownNestingLines(entity, request))];
};

export const getLineRole = (relationship: RelationshipRecord): LineRole => roles.get(relationship) ?? 'relationship';

/** Whether a line to a nested entity belongs to a tree that grows to the right. */
export const isSideways = (relationship: RelationshipRecord): boolean => sideways.has(relationship);

const sideways = new WeakSet<RelationshipRecord>();
const roles = new WeakMap<RelationshipRecord, LineRole>();
const edgeLines = new WeakMap<RelationshipRecord, readonly RelationshipRecord[]>();

const getReferenceLines = (entities: readonly Entity[]): readonly RelationshipRecord[] => {
  const lines = findReferenceLines(entities);
  for (const line of lines) roles.set(line, 'reference');
  return lines;
};

/**
 * Returns the two lines of an edge: from the first entity to the edge's box, and from there to the second. A click on
 * either selects the same relationship.
 */
const getEdgeLines = (relationship: RelationshipRecord): readonly RelationshipRecord[] => {
  const known = edgeLines.get(relationship);
  if (known) return known;

  const { id, name, parentCollection, childCollection, quorvelanStyles, biDirectional = false } = relationship;
  const look = { id, name, biDirectional, ...(quorvelanStyles && { quorvelanStyles }) };
  const lines: readonly RelationshipRecord[] = [
    { ...look, name: '', ...(parentCollection && { parentCollection }), childCollection: id },
    { ...look, parentCollection: id, ...(childCollection && { childCollection }) },
  ];
  for (const line of lines) roles.set(line, 'graphConnection');
  edgeLines.set(relationship, lines);

  return lines;
};

/**
 * Returns the lines to nested entities that are shown. A stack only has a line to its first member, and the common line
 * of a superclass is only shown if there is a subclass.
 */
const getShownNestingLines = (entity: Entity, request: DrawnRequest): readonly RelationshipRecord[] => {
  const { model, isShown, nestedLayout } = request;
  const children = entity.childCollection?.filter(isShown) ?? [];
  if (children.length === 0) return noLines;

  const hanging = new Set(
    children.filter((id) => isStacked(indexById(model.collections).get(id), nestedLayout)).slice(1),
  );
  return getNestingLines(entity, request).filter(({ childCollection = '' }) => !hanging.has(childCollection));
};

interface NestingLines extends Pick<DrawnRequest, 'nesting' | 'nestedLayout' | 'options'> {
  readonly lines: readonly RelationshipRecord[];
}

const nestingLines = new WeakMap<Entity, NestingLines>();

const getNestingLines = (
  entity: Entity,
  { nesting, nestedLayout, options }: DrawnRequest,
): readonly RelationshipRecord[] => {
  const known = nestingLines.get(entity);
  if (known && known.nesting === nesting && known.nestedLayout === nestedLayout && known.options === options)
    return known.lines;

  const { id: parentCollection, childCollection = [], relationName } = entity;
  const createLine = (child: Id, role: LineRole, isNamed: boolean): RelationshipRecord => {
    const id = `${child}${parentCollection}`;
    const quorvelanStyles = getNestingStyle(options, { id, parentCollection });
    const name = isNamed && typeof relationName === 'string' ? relationName : '';
    const line = { id, name, parentCollection, childCollection: child, ...(quorvelanStyles && { quorvelanStyles }) };
    roles.set(line, role);
    if (nestedLayout === 'vertical') sideways.add(line);
    return line;
  };
  // All these lines have the same name.
  const lines =
    nesting === 'subclass'
      ? [
          ...childCollection.map((child) => createLine(child, nesting, false)),
          createLine(parentCollection, 'superclass', true),
        ]
      : childCollection.map((child, index) => createLine(child, 'nested', index === 0));
  nestingLines.set(entity, { nesting, nestedLayout, options, lines });

  return lines;
};

/** Returns the style of a line. Missing values are taken from the common line of the superclass. */
export const getNestingStyle = (
  options: readonly { readonly id: Id; readonly quorvelanStyles?: unknown }[] | undefined,
  { id, parentCollection }: { readonly id: Id; readonly parentCollection: Id },
): RelationshipStyles | undefined => {
  const [own, ofAll] = [id, parentCollection.repeat(2)].map(
    (each) => indexById(options).get(each)?.quorvelanStyles as RelationshipStyles | undefined,
  );
  const thickness = own?.thickness ?? ofAll?.thickness;
  const color = own?.color ?? ofAll?.color;
  return (own ?? ofAll) && { ...(thickness && { thickness }), ...(color && { color }) };
};

/** Returns the ids of the lines to subclasses. The common line of an entity's subclasses has the entity's id twice. */
export const getSubclassLineIds = (entities: readonly Entity[] | undefined): ReadonlySet<Id> =>
  new Set(
    entities?.flatMap(({ id, childCollection = [] }) =>
      childCollection.length > 0 ? [...childCollection.map((child) => `${child}${id}`), `${id}${id}`] : [],
    ),
  );

const noLines: readonly RelationshipRecord[] = [];
