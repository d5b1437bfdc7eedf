/*
 * Checks the verification of a model from its rules to the rows of the report. One small fixture
 * with a single entity serves as the model, and the helpers below run chosen built-in rules on it
 * and shorten the resulting rows to text. The remaining tests look at parts that the verification
 * builds on: the glossary, rules read from text, rule names and the uniqueness of keywords.
 */
import { expect, test } from 'vitest';
import { dynamoDbTarget } from '../../config/builtInTargets.ts';
import type { Model } from '../../model/model.ts';
import { builtInRules } from './builtInRules.ts';
import { readGlossary, readName } from './glossary.ts';
import { loadRegExpRulesConfigs, readPropertyRules } from './ruleFiles.ts';
import { getRuleName } from './ruleNames.ts';
import { verifyModel, writeReport, type Verification } from './verifyModel.ts';

/**
 * The ids run against the order of the lists: b2 stands before b1, and f2 before f1. A report that
 * kept the stored order would therefore fail the first test.
 */
const model = {
  id: 'm',
  modelName: 'shop',
  buckets: [
    { id: 'b2', name: 'sales' },
    { id: 'b1', name: 'stock' },
  ],
  collections: [
    {
      id: 'e',
      collectionName: 'client',
      code: 'CLNT',
      bucketId: 'b2',
      indexes: [
        { id: 'i', name: 'one', key: [{ keyId: 'f2' }] },
        { id: 'j', name: 'two', key: [{ keyId: 'f2' }] },
      ],
      properties: [
        { id: 'f2', name: 'birthDate', type: 'string' },
        { id: 'f1', name: 'Table leg', type: 'string' },
      ],
    },
  ],
} as unknown as Model;

/**
 * Filtering keeps the order of builtInRules, whatever the order of the arguments.
 */
const only = (...keywords: string[]) => builtInRules.filter(({ ruleKeyword }) => keywords.includes(ruleKeyword));
/**
 * The given values are spread last, so a test can replace even the model.
 */
const verify = (more: Partial<Verification>) =>
  verifyModel({ target: dynamoDbTarget, model, breathe: async () => {}, ...more });
const findings = async (more: Partial<Verification>) =>
  (await verify(more)).map(({ ruleKeyword, businessName, details }) => `${ruleKeyword} ${businessName}: ${details}`);

// Stock comes first because b1 precedes b2. The rows of the entity have no attribute id, and an
// empty text sorts before f1 and f2. The two constraint rows tie on all ids and so keep the order
// of the built-in rules.
test('findings are ordered by container, entity and attribute', async () => {
  const rules = only(
    'attribute.reservedWords',
    'attribute.properties',
    'container.content',
    'constraints.twins',
    'constraints.primaryKey',
    'entity.related',
  );
  // The rule named "date" applies to birthDate, whose type string is in neither of the two allowed
  // types.
  const propertyRules = readPropertyRules('[{ "name": "date", "properties": { "type": ["date", "timestamp"] } }]');
  expect(await findings({ rules, propertyRules })).toEqual([
    'container.content stock: ',
    'constraints.primaryKey client: ',
    'constraints.twins client: one = two',
    'attribute.reservedWords Table leg: table',
    'attribute.properties birthDate: type: date or timestamp',
  ]);
});

test('a name is read by the terms of the glossary', async () => {
  // The entity is called client, a synonym of Customer, and has the code CLNT where the glossary
  // has CUST, so both rules find something.
  const glossary = readGlossary(
    'Name;Code;Type;Synonyms\nCustomer;CUST;prime;"client | buyer"\nBirth date;DOB;class;\n',
  );
  const rows = await verify({ glossary, rules: only('glossary.synonyms', 'glossary.codes') });
  expect(rows).toMatchObject([
    {
      details: 'client → Customer',
      glossTermBusName: 'Customer',
      glossTermTechName: 'CUST',
      glossSynonyms: 'client | buyer',
    },
    { details: 'CUST' },
  ]);
});

test.each(['URLPath', 'url_path', 'URL path'])('the glossary finds its terms in %s', (name) => {
  const glossary = readGlossary('name\nURL\npath\n');
  expect(readName(glossary, name).map(({ term }) => term?.name)).toEqual(['URL', 'path']);
});

test('rules of a file: an expression that is none is compared as text, and other categories are skipped', async () => {
  const rules = loadRegExpRulesConfigs(
    JSON.stringify({
      attribute: [{ ruleKeyword: 'word', ruleName: 'One word', regularExpression: '/^[a-z]+$/i' }],
      entity: [{ ruleKeyword: 'odd', ruleName: 'Broken', propertyKeyword: 'code', regularExpression: '(' }],
      index: [{ regularExpression: 'x' }],
    }),
  );
  // The rule for entities comes out before that for attributes, although the text lists them the
  // other way round.
  expect(rules.map(({ isInvalid }) => isInvalid)).toEqual([true, false]);
  // The word rule accepts birthDate, since its flag ignores case, but the space in "Table leg"
  // breaks the pattern.
  expect(await findings({ rules })).toEqual(['odd client: code: "CLNT"', 'word Table leg: name: "Table leg"']);
});

test('a name stays a text in the report', async () => {
  // The leading apostrophe keeps a spreadsheet from calculating the name as a formula. The quotes
  // are doubled because the cell itself is quoted.
  const rows = await verify({ model: { id: 'm', modelName: '=1+1, "a"' } as Model, rules: only('model.description') });
  expect(writeReport(rows)).toContain(`,"'=1+1, ""a""",`);
});

test('the built-in rules speak in the words of the target, and those of a team in its own', () => {
  const [keyRule] = only('constraints.primaryKey');
  // With an expression of its own, the copy counts as a team's rule and keeps its name.
  const own = { ...keyRule!, ruleName: 'Entity has a key', regularExpression: 'x' };
  expect([keyRule!, own].map((rule) => getRuleName(dynamoDbTarget, rule))).toEqual([
    'Table has a primary key',
    'Entity has a key',
  ]);
});

test('no two rules have one keyword, under which a person switches them', () => {
  const keywords = builtInRules.map(({ ruleKeyword }) => ruleKeyword);
  expect(keywords).toEqual([...new Set(keywords)]);
});
