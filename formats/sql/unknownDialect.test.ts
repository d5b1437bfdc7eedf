/*
 * Reads small scripts without naming a dialect, for the built-in targets and the example plugin.
 * Each model is boiled down to one line of tables, column families and keys, which has to be the
 * same for all targets although their own type names differ.
 */
import { expect, test } from 'vitest';
import { builtInTargets } from '../../config/builtInTargets.ts';
import { getParentType } from '../../modelling/fieldTypes/fieldTypes.ts';
import { exampleTarget } from '../../testing/examplePlugin.ts';
import { readText } from '../../testing/readText.ts';
import { readDdl } from './readDdl.ts';

/** Small scripts for which nobody has chosen a dialect, and the tables that every target gets. */
const scripts = [
  [
    'CREATE TABLE t (id INT PRIMARY KEY, name VARCHAR(50)); ALTER TABLE t ADD COLUMN email VARCHAR(100);',
    't(id number, name string, email string)',
  ],
  [
    `CREATE TABLE t (id INT PRIMARY KEY); CREATE TABLE u (t INT);
     ALTER TABLE u ADD FOREIGN KEY (t) REFERENCES t(id) ON UPDATE CASCADE;`,
    't(id number) u(t number) t-u',
  ],
  [
    `CREATE TABLE t (id BIGSERIAL PRIMARY KEY, number VARCHAR(20), variant TEXT);
     CREATE TABLE u (t BIGINT REFERENCES t(id));`,
    't(id number, number string, variant string) u(t number) t-u',
  ],
  ['CREATE TABLE t (id INT PRIMARY KEY, tags varchar(20)[]);', 't(id number, tags list)'],
  ['CREATE TABLE t (id NUMBER(9), tags varchar(20)[]);', 't(id number, tags list)'],
  ['CREATE TRANSIENT TABLE t (a INT);', 't(a number)'],
  ['CREATE TABLE t (a INT, b VARCHAR(9)); SELECT b INTO u FROM t;', 't(a number, b string) u(b string)'],
  ['CREATE TYPE p AS (a INT, b VARCHAR(9)); CREATE TABLE t OF p;', 't(a number, b string)'],
  [
    'CREATE TABLE t (a INT, string VARCHAR(9), timestamp INT, number CHAR(3));',
    't(a number, string string, timestamp number, number string)',
  ],
  ['CREATE TABLE t (a INT AUTO_INCREMENT PRIMARY KEY, b VARCHAR(9));', 't(a number, b string)'],
  [
    `SET search_path TO app, public; CREATE TABLE public.t (id INT PRIMARY KEY); CREATE TABLE u (t INT REFERENCES t(id));`,
    't(id number) u(t number) t-u',
  ],
] as const;

/** The words in which the targets agree. */
const families: Readonly<Record<string, string>> = {
  numeric: 'number',
  integer: 'number',
  array: 'list',
  json: 'list',
  document: 'list',
};

test.each([...builtInTargets, exampleTarget])(
  '$target.title: scripts keep their columns, keys and types',
  async (target) => {
    const outline = async (text: string) => {
      // The options stay empty on purpose: with a dialect given here, the test would no longer
      // cover scripts of unknown origin.
      const { parts } = await readText(readDdl, { target, text, options: {} });
      const { collections = [], relationships = [] } = parts;
      // Relationships hold ids, which the outline turns into names. An id without a collection
      // gives the text "undefined", so a dangling key fails the comparison.
      const nameOf = (id: string | undefined) => collections.find((each) => each.id === id)?.collectionName;
      const tables = collections.map(({ collectionName, properties = [] }) => {
        // `childType` is the more exact type where a field has one; otherwise `type` takes its
        // place.
        const columns = properties.map(({ name, type, childType = type }) => {
          const family = getParentType(target, childType);
          // The type itself is looked up before its family, so an entry in `families` for a type
          // wins over the one for its parent. A family without an entry, such as `string`, keeps
          // its own name.
          return `${name} ${families[childType] ?? families[family] ?? family}`;
        });
        return `${collectionName}(${columns.join(', ')})`;
      });
      // The parent comes first: when `u` refers to `t`, the key is written as `t-u`.
      const keys = relationships.map(
        ({ parentCollection, childCollection }) => `${nameOf(parentCollection)}-${nameOf(childCollection)}`,
      );
      // Keys follow after all tables, as in `t(id number) u(t number) t-u`. Without keys, only the
      // tables remain.
      return [...tables, ...keys].join(' ');
    };
    // `Promise.all` keeps the order of the scripts, so the outlines line up with the expected
    // texts, and one failure shows the differences of all scripts for this target.
    const read = await Promise.all(scripts.map(([script]) => outline(script)));
    expect(read).toEqual(scripts.map(([, tables]) => tables));
  },
);
