/*
 * Turns relationships of entities and references of tables into lines between a parent and a
 * child. `readEnds` and `readTableEnds` bring both kinds into the shape `Ends`, and `readLines`
 * makes the result from that shape alone. Relationships don't say which end is the parent, so it
 * is derived from the identifier or from the cardinalities. A line with an end that can't be
 * resolved is left out with a warning.
 */
import { getTargetText } from '../../config/texts/getText.ts';
import type { IdPath } from '../../model/ids.ts';
import { type Cardinality, cardinalities } from '../../model/relationship.ts';
import type { Line } from '../erDiagrams/createRelationships.ts';
import type { PdObject } from './parseFile.ts';
import {
  codeOf,
  isFlagged,
  listAll,
  listNamed,
  listOf,
  nameOf,
  type PdReading,
  readNotes,
  readOwnProperties,
} from './pdReading.ts';
import { listEntities } from './readTables.ts';

/** Reads relationships of entities and references of tables. Those of conceptual models don't join attributes yet. */
export const readLines = (reading: PdReading): readonly Line[] => {
  // From the id of an attribute, column, identifier or key to its entity. `readEnds` needs this to
  // see whose identifier a relationship uses.
  const owners = new Map(
    listEntities(reading).flatMap((entity) =>
      ['Attributes', 'Columns', 'Identifiers', 'Keys'].flatMap((list) =>
        (entity.lists.get(list) ?? []).map(({ id }) => [id, entity] as const),
      ),
    ),
  );
  const ownerOf = (member: PdObject | undefined) => member && owners.get(member.id);

  return [
    ...listAll(reading, 'Relationships', 'Relationship').map(
      (line) => [line, readEnds(reading, line, ownerOf)] as const,
    ),
    ...listAll(reading, 'References', 'Reference').map((line) => [line, readTableEnds(reading, line)] as const),
  ].flatMap(([line, ends]) => {
    const { parent, child, pairs, ...drawn } = ends;
    const name = nameOf(line);
    // This happens if a shortcut leads to a table of another file.
    if (!parent || !child) {
      reading.warnings.push({
        message: getTargetText(reading.target, 'POWER_DESIGNER___OTHER_FILE', { name }),
        skipped: 'relationship',
      });
      return [];
    }
    // A field is addressed by two ids: that of its entity, then its own.
    const toPath = (end: PdObject, field: PdObject): IdPath => [end, field].map(reading.getId);
    // A property that people have defined replaces an action with the same keyword.
    const customProperties = { ...drawn.actions, ...readOwnProperties(line) };
    return {
      name,
      parentCollection: reading.getId(parent),
      childCollection: reading.getId(child),
      parentField: pairs.map(([field]) => toPath(parent, field)),
      childField: pairs.map(([, field]) => toPath(child, field)),
      parentCardinality: drawn.parentCardinality,
      childCardinality: drawn.childCardinality,
      values: {
        id: reading.getId(line),
        code: line.texts.get('ForeignKeyConstraintName') || codeOf(line),
        ...readNotes(line),
        ...(Object.keys(customProperties).length > 0 && { customProperties }),
      },
    };
  });
};

/**
 * Two joined attributes or columns. The parent comes from `Object1` of the join, the child from
 * `Object2`.
 */
type Pair = readonly [parent: PdObject, child: PdObject];

interface Ends extends Pick<Line, 'parentCardinality' | 'childCardinality'> {
  readonly parent: PdObject | undefined;
  readonly child: PdObject | undefined;
  readonly pairs: readonly Pair[];
  /** The actions on rows that refer to a changed one. */
  readonly actions?: Readonly<Record<string, string>>;
}

/** The parent is the entity with the identifier. Without one, the child is on the "many" side. */
const readEnds = (
  reading: PdReading,
  line: PdObject,
  ownerOf: (member: PdObject | undefined) => PdObject | undefined,
): Ends => {
  // The second object is the first entity.
  const first = listNamed(reading, line, 'Object2', 'Entity1')[0];
  // The names are tried in order, so `Entity2` counts if `Object1` gives nothing.
  const second = listNamed(reading, line, 'Object1', 'Entity2')[0];
  // The role from entity 2 to entity 1 tells how many of entity 1 there are, so it belongs to the
  // first end. With "0,n" there and "1,1" in the other role, the first end is "0..n" and the
  // second "1".
  const [atFirst, atSecond] = ['Entity2ToEntity1RoleCardinality', 'Entity1ToEntity2RoleCardinality'].map((name) =>
    readCardinality(line.texts.get(name) ?? ''),
  ) as [Cardinality, Cardinality];
  const pairs = readPairs(reading, line);
  const [identifier] = listNamed(reading, line, 'ParentIdentifier');
  // If both ends are the same entity, the owner of the identifier can't tell them apart, and the
  // cardinalities decide.
  const known = first === second ? undefined : (ownerOf(identifier) ?? ownerOf(pairs[0]?.[0]));
  // With "0..n" at the first end and "1" at the second, 2 > 0 turns the line. Equal ranks leave
  // the first entity as the parent.
  const isTurned = known ? known === second : ranks[atFirst] > ranks[atSecond];

  return isTurned
    ? { parent: second, child: first, pairs, parentCardinality: atSecond, childCardinality: atFirst }
    : { parent: first, child: second, pairs, parentCardinality: atFirst, childCardinality: atSecond };
};

/**
 * One optional column in the child makes the parent optional: "0..1". A reference without joins
 * has no such column and gets "1".
 */
const readTableEnds = (reading: PdReading, line: PdObject): Ends => {
  const pairs = readPairs(reading, line);
  // From the keyword in the result to the name of the text in the file.
  const actions = Object.entries({
    relationshipOnDelete: 'DeleteConstraint',
    relationshipOnUpdate: 'UpdateConstraint',
  });

  return {
    // Old versions use the names that the ends of other lines have.
    parent: listNamed(reading, line, 'ParentTable', 'Object1')[0],
    child: listNamed(reading, line, 'ChildTable', 'Object2')[0],
    pairs,
    parentCardinality: pairs.every(([, column]) => isFlagged(column, 'Mandatory')) ? '1' : '0..1',
    childCardinality: readCardinality(line.texts.get('Cardinality') ?? ''),
    actions: Object.fromEntries(
      actions.flatMap(([keyword, name]) => {
        // Values outside the map, and absent ones, add no property.
        const action = referentialActions.get(line.texts.get(name) ?? '');
        return action ? [[keyword, action]] : [];
      }),
    ),
  };
};

/** Refusing a change is the default in databases. */
const referentialActions: ReadonlyMap<string, string> = new Map([
  ['2', 'CASCADE'],
  ['3', 'SET NULL'],
  ['4', 'SET DEFAULT'],
]);

/**
 * A join that lacks one of its sides gives no pair, so parent and child fields stay equal in
 * number.
 */
const readPairs = (reading: PdReading, line: PdObject): readonly Pair[] =>
  listOf(line, 'Joins', 'RelationshipJoin', 'ReferenceJoin').flatMap((join) => {
    const [parent] = listNamed(reading, join, 'Object1');
    const [child] = listNamed(reading, join, 'Object2');
    return parent && child ? [[parent, child] as const] : [];
  });

/**
 * A higher rank is more of a "many" side. The kinds of "many" share a rank, so they never turn a
 * line against each other.
 */
const ranks: Readonly<Record<Cardinality, number>> = { 1: 0, '0..1': 1, '0..n': 2, '1..n': 2, n: 2 };

/** "0,n", "1..*". */
const readCardinality = (written: string): Cardinality => {
  // "0,n" gives 0 and n, thus "0..n". "1,1" gives 1 twice, which the set makes one "1". "1..*"
  // becomes "1..n".
  const limits = written.split(/,|\.\./).flatMap((limit) => (limit.trim() ? toLimit(limit.trim()) : []));
  // Whatever isn't a known cardinality, such as the empty text, ends as "0..n" below.
  const [cardinality] = [[...new Set(limits)].join('..')].filter(isCardinality);

  return cardinality ?? '0..n';
};

/**
 * Limits other than 0 and 1 count as many: "*" as well as "5".
 */
const toLimit = (written: string): string => (written === '0' || written === '1' ? written : 'n');
const isCardinality = (text: string): text is Cardinality => cardinalities.some((each) => each === text);
