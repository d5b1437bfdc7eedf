import type { Peer } from '../../common/messages/peer.ts';
import type { FilesToRead } from '../../formats/importing/channels.ts';
import type { NamedSchema } from '../../formats/reading/reader.ts';
import { isRecord, textOf } from '../../model/objects.ts';

/** Lets the target's plugin change a JSON Schema before it is read. Most plugins don't care to. */
export const adaptSchema = async (
  named: NamedSchema,
  { target: { target }, model }: FilesToRead,
  application: Peer,
): Promise<NamedSchema> => {
  const { link, pluginPath } = target;
  if (!pluginPath) return named;

  const { callPlugin, tellApplication } = await import('./callPlugin.ts');
  const data = {
    target: link,
    jsonSchemaName: named.name,
    jsonSchema: JSON.stringify(named.schema),
    options: { targetDBVersion: model.dbVersion },
  };
  try {
    const answer = await callPlugin({ pluginPath, method: 'adaptJsonSchema', data }, tellApplication(application));
    const { jsonSchemaName, jsonSchema } = isRecord(answer) ? answer : {};
    const schema: unknown = JSON.parse(textOf(jsonSchema) ?? 'null');
    return { name: textOf(jsonSchemaName) ?? named.name, schema: isRecord(schema) ? schema : named.schema };
  } catch (error) {
    if ((error as { readonly code?: unknown }).code === 'HANDLER_IS_NOT_DEFINED') return named;
    throw error;
  }
};
