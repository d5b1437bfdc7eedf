/*
 * Checks that the first visible character decides between the schema formats when detection is on,
 * and that the choice stands when it is off.
 */
import { expect, test } from 'vitest';
import { createTextFile } from '../reading/sourceFile.ts';
import { findFormat } from './findFormat.ts';

// A DDL choice stays even with detection on, as it is no schema format.
test.each([
  [true, '\n<xs:schema/>', 'json', 'xsd'],
  [true, 'type: object', 'json', 'yaml'],
  [true, '{ "type": "object" }', 'xsd', 'json'],
  [true, 'CREATE TABLE a (b INT)', 'ddl', 'ddl'],
  [false, 'type: object', 'json', 'json'],
] as const)('by content: %s, %j chosen as %s is read as %s', async (byContent, text, told, format) => {
  const target = { featuresConfigJSON: { enableReverseEngineeringDetectionSchemaByContent: byContent } };
  expect(await findFormat(target, createTextFile('schema.txt', text), told)).toBe(format);
});
