import type { DdlCommand } from '../../commands/commands.ts';
import type { ScriptSettings } from '../readNode.ts';
import { readKeyword, readName } from './names.ts';
import type { SharedNode } from './sharedNode.ts';

/** A synonym belongs to its own schema. A public one has none, and goes to the schema of the object that it names. */
export const readSynonym = (
  node: SharedNode<'Create_synonym'> | SharedNode<'Create_public_synonym'>,
  { currentSchema }: ScriptSettings,
): readonly DdlCommand[] => {
  const isPublic = 'PUBLIC' in node;
  const data = {
    synonymName: readName(node.synonym_name()),
    synonymEntityId: readName(node.schema_object_name()),
    synonymEditionable: readKeyword(node.EDITIONABLE(), node.NONEDITIONABLE()).toUpperCase(),
    synonymPublic: isPublic,
    synonymOrReplace: node.REPLACE() !== null,
  };
  const schema = readName(isPublic ? node.schema_name() : node.synonym_schema_name());
  return [{ type: 'updateBucketGroupItem', groupKeyword: 'synonyms', schemaName: schema || currentSchema, data }];
};
