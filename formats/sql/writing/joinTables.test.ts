/*
 * Checks which joins are written for a view whose query is unknown. Each case reads tables and a
 * view from DDL, takes the query out of the model, writes the script again, and compares its FROM
 * clause and the comments about guesses.
 */
import { expect, test } from 'vitest';
import { omit } from '../../../model/objects.ts';
import { modelOfDdl, writeDdl } from '../../../testing/exampleDdl.ts';

/**
 * Each relationship is here for one outcome: `breed_id` may be null and `owner_id` may not,
 * `owners` refers to `towns` twice, `vaccinations` connects two tables that don't refer to each
 * other, and `notes` has no relationship.
 */
const tables = `
  CREATE TABLE breeds (id int PRIMARY KEY, breed int);
  CREATE TABLE animals (id int PRIMARY KEY, name int, breed_id int REFERENCES breeds, owner_id int NOT NULL REFERENCES owners);
  CREATE TABLE owners (id int PRIMARY KEY, owner int, home int REFERENCES towns, work int REFERENCES towns);
  CREATE TABLE towns (id int PRIMARY KEY, town int);
  CREATE TABLE vaccines (id int PRIMARY KEY, vaccine int);
  CREATE TABLE vaccinations (animal_id int REFERENCES animals, vaccine_id int REFERENCES vaccines, day int);
  CREATE TABLE notes (note int);`;

// A case has the view's columns and tables, the expected lines from FROM on, and the expected
// comments without their dashes.
test.each<[string, string[], string[]]>([
  [
    'name, vaccine FROM animals, vaccines',
    [
      'FROM vaccinations',
      'INNER JOIN animals ON vaccinations.animal_id = animals.id',
      'INNER JOIN vaccines ON vaccinations.vaccine_id = vaccines.id',
    ],
    ['Its joins are guessed from relationships.'],
  ],
  // An animal without a breed stays, and so does its owner.
  [
    'breed, name, owner FROM breeds, animals, owners',
    [
      'FROM animals',
      'LEFT JOIN breeds ON animals.breed_id = breeds.id',
      'INNER JOIN owners ON animals.owner_id = owners.id',
    ],
    ['Its joins are guessed from relationships.'],
  ],
  [
    'day, name, owner FROM vaccinations, animals, owners',
    [
      'FROM vaccinations',
      'LEFT JOIN animals ON vaccinations.animal_id = animals.id',
      'LEFT JOIN owners ON animals.owner_id = owners.id',
    ],
    ['Its joins are guessed from relationships.'],
  ],
  [
    'owner, town FROM owners, towns',
    ['FROM owners', 'LEFT JOIN towns ON owners.home = towns.id'],
    [
      'Its joins are guessed from relationships.',
      'Several relationships join the same tables. These columns are joined by home of owners, and may belong to another one: town.',
    ],
  ],
  [
    'name, note FROM animals, notes',
    ['FROM animals', 'CROSS JOIN notes'],
    ['Tables without a relationship get a CROSS JOIN.'],
  ],
])('without its query, a view of %s joins its tables by their keys', async (query, from, guesses) => {
  const read = await modelOfDdl(`${tables} CREATE VIEW v AS SELECT ${query}`, 'redshift');
  // Without both properties, only the view's columns still tell which tables it needs.
  const model = { ...read, views: read.views!.map((view) => omit(view, ['selectStatement', 'viewOn'])) };
  const script = await writeDdl(model, { format: 'redshift' });
  const lines = script.slice(script.indexOf('-- The model has no query')).replaceAll('public.', '').split('\n');
  const start = lines.findIndex((line) => line.startsWith('FROM'));
  // Compares everything up to the end of the script, so a surplus join fails too.
  expect(lines.slice(start).join('\n')).toBe(`${from.join('\n')};`);
  // The first comment is the one where the slice begins, about the missing query. The guesses
  // follow it.
  expect(lines.filter((line) => line.startsWith('-- ')).slice(1)).toEqual(guesses.map((guess) => `-- ${guess}`));
});
