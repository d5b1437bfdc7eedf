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
  /** Of the entities, by their names in the diagram. */
  readonly ids: ReadonlyMap<string, Id>;
  readonly marked: MarkedFields;
}

/** The ids of the fields that are marked as primary, foreign and unique keys. */
export type MarkedFields = Readonly<Record<'PK' | 'FK' | 'UK', ReadonlySet<Id>>>;

/** The relationships with the fields that they most likely join: a diagram only marks which are foreign keys. */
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
    // Between one and one, the field may be on either side.
    const isOpen = likely.ends.childField.length === 0 && canBeGuessed && from.cardinality === to.cardinality;
    const other = isOpen ? await join(!isTurned) : likely;
    const { parent, child, parentEnd, childEnd, ends: found } = other.ends.childField.length > 0 ? other : likely;
    // Whoever places an order may also pay it, but a column has one foreign key, and some databases refuse a second one.
    const fields = String([found.parentField, found.childField]);
    const ends = joined.has(fields) ? noEnds : found;
    joined.add(fields);
    // One field seldom refers to two entities.
    for (const path of ends.childField) free.delete(path[1] ?? '');
    lines.push({
      // What was made of a database says it all here, and needs a name that is shorter than that.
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

/** The child is on the side of the many, or of the optional one. Else it is the entity that has a foreign key left. */
const pointsBack = (
  { from, to }: ErRelationship,
  [first, second]: readonly [Entity, Entity],
  free: ReadonlySet<Id>,
): boolean => {
  const lead = ranks[from.cardinality] - ranks[to.cardinality];
  if (lead !== 0 || ranks[from.cardinality] === ranks.oneOrMore) return lead > 0;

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
  /** The foreign keys that no line has taken yet. */
  readonly free: ReadonlySet<Id>;
  /** The entities by what fields call them. */
  readonly named: ReadonlyMap<string, Id>;
  /** Between many and many, only marked fields are taken. */
  readonly canBeGuessed: boolean;
}

type Ends = Required<Pick<Line, 'parentField' | 'childField'>>;

const findEnds = async (joined: Joined): Promise<Ends> => {
  const { parent, child, label, marked, free, named, canBeGuessed } = joined;
  const parentFields = parent.properties ?? [];
  const childFields = child.properties ?? [];
  if (parentFields.length === 0 || childFields.length === 0) return noEnds;

  // "customer_id" is for the line to the customers, whichever comes first, unless the parent has such a field itself.
  const isForOther = ({ name = '' }: Field): boolean =>
    ![undefined, parent.id, child.id].includes(named.get(toWord(name.replace(/[^\p{L}\d]*id$/iu, '')))) &&
    !parentFields.some((field) => field.name === name);
  const told = findFields(child, label).filter(({ id }) => free.has(id));
  const foreignKeys = told.length > 0 ? told : childFields.filter((field) => free.has(field.id) && !isForOther(field));
  const pair = (fields: readonly Field[], others: readonly Field[] = foreignKeys): Ends | undefined =>
    // A key that is marked as a foreign one, too, would refer to itself in its own entity.
    fields.length > 0 && fields.length === others.length && fields.every((field, index) => field !== others[index])
      ? { parentField: fields.map(({ id }) => [parent.id, id]), childField: others.map(({ id }) => [child.id, id]) }
      : undefined;

  // Two foreign keys are no key of an email and a name, only because these are two as well.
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

/** Diagrams that were made of a database may say in the label what they lead to. */
const readForeignKey = (
  { parent, child, label }: Joined,
  pair: (fields: readonly Field[], others: readonly Field[]) => Ends | undefined,
): Ends | undefined => {
  const [, childNames, parentNames] = foreignKey.exec(label) ?? [];

  return pair(findFields(parent, parentNames), findFields(child, childNames));
};

/** Nothing unless all names are those of fields. Some diagrams have the foreign key in place of a label. */
const findFields = ({ properties = [] }: Entity, names = ''): readonly Field[] => {
  const found = names.split(',').map((name) => properties.find((field) => field.name === name.trim()));
  return found.every((field) => field !== undefined) ? found : [];
};

/** By their names and types, as for a model without any relationships. */
const discoverEnds = async (
  { target, parent, child, marked }: Joined,
  foreignKeys: readonly Field[],
): Promise<Ends | undefined> => {
  const isKey = ({ id }: Field): boolean => marked.PK.has(id) || marked.UK.has(id);
  const keep = (entity: Entity, isKept: (field: Field) => boolean): Entity => {
    const kept = entity.properties?.filter(isKept) ?? [];
    return kept.length > 0 ? { ...entity, properties: kept } : entity;
  };
  const joining = keep(child, (field) => foreignKeys.length > 0 && (foreignKeys.includes(field) || isKey(field)));
  const collections = parent === child ? [joining] : [keep(parent, isKey), joining];
  const { relationships } = await detectRelationshipsBySchema({
    target,
    model: { id: '', appTarget: '', modelName: '', collections },
    entityIds: new Set([child.id]),
    withOtherParents: true,
    leastProbability: takenFrom,
    breathe: createBreather(),
  });
  // "comment_id" may lead to comment stars, too, but "comment_star_id" is the better guess.
  const [found] = relationships
    .filter(({ parentCollection }) => parentCollection === parent.id)
    .toSorted((one, other) => other.probability - one.probability);
  const [parentField, childField] = [found?.parentField, found?.childField].map(getFieldPaths);

  return found && parentField && childField ? { parentField, childField } : undefined;
};
