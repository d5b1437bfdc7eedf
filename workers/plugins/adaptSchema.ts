/*
 * Sends a schema to the target's plugin as printed JSON and reads the answer back. Without a
 * plugin, the schema is returned untouched.
 */
import { markLongNumbers, printMarkedJson } from '../../common/bson/longNumbers.ts';
import type { Peer } from '../../common/messages/peer.ts';
import { getDatabaseConfig, listReConfigs } from '../../config/connections/reverseEngineering.ts';
import type { FilesToRead } from '../../formats/importing/channels.ts';
import type { NamedSchema } from '../../formats/reading/reader.ts';
import { getFirstRow, isRecord, textOf } from '../../model/objects.ts';

/** Lets the target's plugin change a JSON Schema before it is read. Most plugins don't use this. */
export const adaptSchema = async (
  named: NamedSchema,
  { target, model }: FilesToRead,
  application: Peer,
): Promise<NamedSchema> => {
  if (!target.target.pluginPath) return named;

  const { createFileApi, unlessUndefined } = await import('./readingApi.ts');
  const answer = await unlessUndefined(
    createFileApi({ target, application })('adaptJsonSchema', {
      ...(listReConfigs(target, 'file')[0] ?? getDatabaseConfig(target)),
      jsonSchemaName: named.name,
      jsonSchema: printMarkedJson(named.schema),
      options: { targetDBVersion: model.dbVersion },
    }),
  );
  // Name and schema fall back separately. If the plugin returns no schema, 'null' is parsed, which
  // is no record, so the given schema stays. Text that isn't valid JSON makes the import of this
  // schema fail with the parser's error.
  const { jsonSchemaName, jsonSchema } = getFirstRow(answer);
  // Long numbers are marked before parsing, since `JSON.parse` would round integers beyond 2^53.
  const schema: unknown = JSON.parse(markLongNumbers(textOf(jsonSchema) ?? 'null'));
  return { name: textOf(jsonSchemaName) ?? named.name, schema: isRecord(schema) ? schema : named.schema };
};
