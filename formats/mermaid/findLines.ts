import type { ErCardinality, ErModel, ErRelationship } from '@mermaid-js/diagram-er/language';
import { createBreather } from '../../common/breathe.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { Entity } from '../../model/entity.ts';
import type { Field } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { type Cardinality, getFieldPaths } from '../../model/relationship.ts';
import { detectRelationshipsBySchema } from '../../modelling/discovery/discoverRelationships.ts';
import { takenFrom } from '../../modelling/discovery/weights.ts';
import type { Line } from '../erDiagrams/createRelationships.ts';
import type { ReadWarning } from '../reading/reader.ts';
import { readLabel } from './labels.ts';

interface Drawn {
  readonly target: TargetConfigs;
  readonly diagram: ErModel;
  readonly collections: readonly Entity[];
  /** The ids of the entities, by their names in the diagram. */
  readonly ids: ReadonlyMap<string, Id>;
  readonly marked: MarkedFields;
}

/** The ids of the fields that are marked as primary, foreign and unique keys. */
export type MarkedFields = Readonly<Record<'PK' | 'FK' | 'UK', ReadonlySet<Id>>>;

/** Finds the fields that each relationship probably joins, since a diagram only marks which fields are foreign keys. */
export const findLines = async (
  drawn: Drawn,
): Promise<{ readonly lines: readonly Line[]; readonly warnings: readonly ReadWarning[] }> => {
  const { target, diagram, collections, ids } = drawn;
  const free = new Set(drawn.marked.FK);
  const joined = new Set<string>();
  const lines: Line[] = [];
  const warnings: ReadWarning[] = [];
  const named = new Map(collections.map(({ id, collectionName }) => [toWord(collectionName), id]));
  for (const relationship of diagram.relationships) {
    const { from, to, label } = relationship;
    const [first, second] = [from, to].map(({ name }) => indexById(collections).get(ids.get(name) ?? ''));
    const name = readLabel(label);
    if (!first || !second) {
      const message = getTargetText(target, 'MERMAID__GROUP_JOINED', { name, ends: `${from.name}, ${to.name}` });
      warnings.push({ message, skipped: 'relationship' });
      continue;
    }
    const canBeGuessed = !joinsMany(relationship);
    const join = async (isTurned: boolean) => {
      const [parent, child] = isTurned ? [second, first] : [first, second];
      const [parentEnd, childEnd] = isTurned ? [to, from] : [from, to];
      const ends = await findEnds({ ...drawn, parent, child, label: name, free, named, canBeGuessed });
      return { parent, child, parentEnd, childEnd, ends };
    };
    const isTurned = pointsBack(relationship, [first, second], free);
    const likely = await join(isTurned);
    // In a one-to-one relationship, either side may have the field.
    const isOpen = likely.ends.childField.length === 0 && canBeGuessed && from.cardinality === to.cardinality;
    const other = isOpen ? await join(!isTurned) : likely;
    const { parent, child, parentEnd, childEnd, ends: found } = other.ends.childField.length > 0 ? other : likely;
    // The same person may place an order and pay it, but a column has one foreign key, and some databases refuse a
    // second one.
    const fields = String([found.parentField, found.childField]);
    const ends = joined.has(fields) ? noEnds : found;
    joined.add(fields);
    // A field rarely refers to two entities.
    for (const path of ends.childField) free.delete(path[1] ?? '');
    lines.push({
      // In a diagram of a database, this text describes the whole relationship, and is too long for a name.
      ...(foreignKey.test(name) ? { name: '', values: { description: name } } : { name }),
      parentCollection: parent.id,
      childCollection: child.id,
      ...ends,
      parentCardinality: cardinalities[parentEnd.cardinality],
      childCardinality: cardinalities[childEnd.cardinality],
    });
  }
  return { lines, warnings };
};

/**
 * Whether the child is the first entity. It is on the "many" or the optional side, or else it is the entity with an
 * unused foreign key.
 */
const pointsBack = (
  { from, to }: ErRelationship,
  [first, second]: readonly [Entity, Entity],
  free: ReadonlySet<Id>,
): boolean => {
  const difference = ranks[from.cardinality] - ranks[to.cardinality];
  if (difference !== 0 || ranks[from.cardinality] === ranks.oneOrMore) return difference > 0;

  const hasForeignKey = ({ properties = [] }: Entity): boolean => properties.some(({ id }) => free.has(id));
  return hasForeignKey(first) && !hasForeignKey(second);
};

const joinsMany = ({ from, to }: ErRelationship): boolean =>
  Math.min(ranks[from.cardinality], ranks[to.cardinality]) === ranks.zeroOrMore;

const ranks: Readonly<Record<ErCardinality, number>> = {
  mdParent: 0,
  onlyOne: 0,
  zeroOrOne: 1,
  zeroOrMore: 2,
  oneOrMore: 2,
};

const cardinalities: Readonly<Record<ErCardinality, Cardinality>> = {
  onlyOne: '1',
  zeroOrOne: '0..1',
  zeroOrMore: '0..n',
  oneOrMore: '1..n',
  mdParent: '1',
};

interface Joined extends Pick<Drawn, 'target' | 'marked'> {
  readonly parent: Entity;
  readonly child: Entity;
  readonly label: string;
  /** Foreign keys that no relationship uses yet. */
  readonly free: ReadonlySet<Id>;
  /** The entities by the names that fields have for them. */
  readonly named: ReadonlyMap<string, Id>;
  /** In a many-to-many relationship, only marked fields are used. */
  readonly canBeGuessed: boolean;
}

type Ends = Required<Pick<Line, 'parentField' | 'childField'>>;

const findEnds = async (joined: Joined): Promise<Ends> => {
  const { parent, child, label, marked, free, named, canBeGuessed } = joined;
  const parentFields = parent.properties ?? [];
  const childFields = child.properties ?? [];
  if (parentFields.length === 0 || childFields.length === 0) return noEnds;

  // "customer_id" is for the relationship to the customers, whichever comes first, unless the parent has such a field
  // itself.
  const isForOther = ({ name = '' }: Field): boolean =>
    ![undefined, parent.id, child.id].includes(named.get(toWord(name.replace(/[^\p{L}\d]*id$/iu, '')))) &&
    !parentFields.some((field) => field.name === name);
  const labelled = findFields(child, label).filter(({ id }) => free.has(id));
  const foreignKeys =
    labelled.length > 0 ? labelled : childFields.filter((field) => free.has(field.id) && !isForOther(field));
  const pair = (fields: readonly Field[], others: readonly Field[] = foreignKeys): Ends | undefined =>
    // A primary key that is also marked as a foreign one would refer to itself in its own entity.
    fields.length > 0 && fields.length === others.length && fields.every((field, index) => field !== others[index])
      ? { parentField: fields.map(({ id }) => [parent.id, id]), childField: others.map(({ id }) => [child.id, id]) }
      : undefined;

  // Two foreign keys don't match a key of an email and a name just because both have two fields.
  const unique = parentFields.filter(({ id }) => marked.UK.has(id));
  const canBeMeant = unique.every(({ type }, index) => type === foreignKeys[index]?.type);

  return (
    readForeignKey(joined, pair) ??
    pair(parentFields.filter(({ id }) => marked.PK.has(id))) ??
    (canBeMeant ? pair(unique) : undefined) ??
    (canBeGuessed ? await discoverEnds(joined, foreignKeys) : undefined) ??
    noEnds
  );
};

const toWord = (name: string): string => name.toLowerCase().replaceAll(/[^\p{L}\d]|s$/gu, '');

const noEnds: Ends = { parentField: [], childField: [] };

const foreignKey = /^FOREIGN KEY \(([^()]+)\) REFERENCES [^()]*\(([^()]+)\)/i;

/** Reads a foreign key from the label, where diagrams of databases may have it. */
const readForeignKey = (
  { parent, child, label }: Joined,
  pair: (fields: readonly Field[], others: readonly Field[]) => Ends | undefined,
): Ends | undefined => {
  const [, childNames, parentNames] = foreignKey.exec(label) ?? [];

  return pair(findFields(parent, parentNames), findFields(child, childNames));
};

/** Nothing unless all names belong to fields. Some diagrams have the foreign key as a label. */
const findFields = ({ properties = [] }: Entity, names = ''): readonly Field[] => {
  const found = names.split(',').map((name) => properties.find((field) => field.name === name.trim()));
  return found.every((field) => field !== undefined) ? found : [];
};

/** Finds the fields by their names and types, as for a model without relationships. */
const discoverEnds = async (
  { target, parent, child, marked }: Joined,
  foreignKeys: readonly Field[],
): Promise<Ends | undefined> => {
  const isKey = ({ id }: Field): boolean => marked.PK.has(id) || marked.UK.has(id);
  const withFields = (entity: Entity, isKept: (field: Field) => boolean): Entity => {
    const kept = entity.properties?.filter(isKept) ?? [];
    return kept.length > 0 ? { ...entity, properties: kept } : entity;
  };
  const joining = withFields(child, (field) => foreignKeys.length > 0 && (foreignKeys.includes(field) || isKey(field)));
  const collections = parent === child ? [joining] : [withFields(parent, isKey), joining];
  const { relationships } = await detectRelationshipsBySchema({
    target,
    model: { id: '', appTarget: '', modelName: '', collections },
    entityIds: new Set([child.id]),
    withOtherParents: true,
    leastProbability: takenFrom,
    breathe: createBreather(),
  });
  // "comment_id" could also refer to comment stars, but "comment_star_id" is the better guess.
  const [found] = relationships
    .filter(({ parentCollection }) => parentCollection === parent.id)
    .toSorted((one, other) => other.probability - one.probability);
  const [parentField, childField] = [found?.parentField, found?.childField].map(getFieldPaths);

  return found && parentField && childField ? { parentField, childField } : undefined;
};
