/*
 * Checks the lookup that gives each text on the screen: the target's own table is asked first,
 * then the shared texts, then the polyglot words, and the placeholders are filled last. Most tests
 * pass one of three small wordings through getTargetText, findText or findTypeName and compare the
 * result with a literal string, so rewording such a text in its table fails here too. The last
 * test reads whole tables instead.
 */
import { expect, expectTypeOf, test } from 'vitest';
import { findText, findTypeName, getTargetText, type TextKey, type Wording } from './getText.ts';
import { wordingOfProvider } from './providerWording.ts';
import { sharedTexts } from './shared.ts';
import { couchbaseTexts } from './targets/couchbase.ts';
import { dynamoDbTexts } from './targets/dynamoDb.ts';
import { jsonTexts } from './targets/json.ts';
import { mongoDbTexts } from './targets/mongoDb.ts';

const json: Wording = { enDbJson: jsonTexts };
const mongoDb: Wording = { enDbJson: mongoDbTexts };
/**
 * Its first key replaces a general word. The second is read through findText, which takes any
 * string as a key.
 */
const plugin: Wording = { enDbJson: { NEW___BUCKET_NAME: 'New schema', MY_MENU___ADD_ROLE: 'Add role ${name}' } };

test.each<[string, Wording | undefined, TextKey, string]>([
  ['a shared text', mongoDb, 'MODAL_WINDOW___CANCEL', 'Cancel'],
  ['a text worded by the target', mongoDb, 'NEW___BUCKET_NAME', 'New_Database'],
  ['a placeholder that is a key', json, 'DEFINITIONS___MODEL_DEFINITION_ROOT_ELEMENT_NAME', 'Model Definitions'],
  ['a target’s word in a text', json, 'MODAL_WINDOW___FE_SELECT_COLLECTION', 'Forward-Engineering - Select documents'],
  ['a plugin’s own wording', plugin, 'NEW___BUCKET_NAME', 'New schema'],
  ['a general word where a plugin has none', plugin, 'DOCUMENTATION___COLLECTIONS', 'Entities'],
  ['a text without any target', undefined, 'MODAL_WINDOW___CONTAIN_COLLECTIONS', 'entities'],
  ['a text that only other targets have', json, 'PROPERTIES_PANE___PIPELINE', ''],
])('getTargetText reads %s', (_, target, key, text) => {
  expect(getTargetText(target, key)).toBe(text);
});

test('getTargetText fills in values exactly as they are, every time that the text names them', () => {
  // As a replacement string, "$&" would insert the matched placeholder. The value comes from a
  // function, so it goes in as it is, and its "${provider}" isn't filled in turn.
  const name = '$& ${provider}';
  const values = { notFoundNames: ['a', 'b'], existingNames: name };

  expect(getTargetText(json, 'TERMINAL__ERROR_SOME_REFERENCES_NAMES_ARE_NOT_FOUND', values)).toBe(
    'Names "a, b" in the --references argument are not found in the model. ' +
      `Found reference names in the model: "${name}"`,
  );
  expect(getTargetText(json, 'MODAL_WINDOW___DESTINATION_CONTAINER_SELECT_TOOLTIP', { container: 'group' })).toBe(
    'Optionally select an existing destination group in which the entities will be inserted, ' +
      'or type the name of a new group to create it',
  );
});

test('a call that leaves out a value, or names a wrong key, does not compile', () => {
  // @ts-expect-error: the text needs a count
  getTargetText(json, 'FILE_INPUT__MANY_FILES_SELECTED');
  // @ts-expect-error: the text has no such placeholder
  getTargetText(json, 'FILE_INPUT__MANY_FILES_SELECTED', { number: 3 });
  // @ts-expect-error: no such key
  getTargetText(json, 'MODAL_WINDOW___CANCLE');

  expectTypeOf(getTargetText(json, 'FILE_INPUT__MANY_FILES_SELECTED', { count: 3 })).toEqualTypeOf<string>();
});

test('findText takes keys from data, and knows nothing of what objects inherit', () => {
  // Every object literal inherits "constructor", so a lookup that didn't ask for own keys would
  // find a function.
  const keys = ['MY_MENU___ADD_ROLE', 'MY_MENU___OTHER', 'constructor'];
  const found = keys.map((key) => findText(plugin, key, { name: 'DBA' }));

  expect(found).toEqual(['Add role DBA', undefined, undefined]);
});

test('a target renames some types and keeps the names of the others', () => {
  // "document" is named by the target, "jsonNull" by the general names, and "toString" is only
  // inherited, so it has no name.
  const names = ['document', 'jsonNull', 'toString'].map((type) => findTypeName(json, type));

  expect(names).toEqual(['object', 'null', undefined]);
});

test.each([
  ['github', 'Too many requests have been sent to Host. Please wait 30 seconds before retrying'],
  ['gitlab', 'Too many requests have been sent to Host. Please try again later.'],
])('%s words a text in its own way, or takes the shared one', (provider, text) => {
  // The second text doesn't mention the 30 seconds: a value without a placeholder is left unused.
  const values = { provider: 'Host', retryAfter: 30 };

  expect(getTargetText(wordingOfProvider(provider), 'GIT_PROVIDER_RATE_LIMIT_ERROR_MESSAGE', values)).toBe(text);
});

test('every placeholder is a name that a value can have', () => {
  const tables = [sharedTexts, couchbaseTexts, dynamoDbTexts, jsonTexts, mongoDbTexts];
  const texts = tables.flatMap((table) => Object.values<unknown>(table)).filter((text) => typeof text === 'string');

  // Only names of word characters are filled. "${name}" is removed here, while "${first-name}"
  // would be left over and fail.
  expect(texts.filter((text) => text.replaceAll(/\$\{\w+\}/g, '').includes('${'))).toEqual([]);
});
