import type { DdlProperties } from '../../parsedDdl.ts';
import type { DdlCommand } from '../../commands/commands.ts';
import type { ScriptSettings } from '../readNode.ts';
import { readPathName } from './names.ts';
import type { SharedNode } from './sharedNode.ts';
import { readSharing } from './views.ts';

/** Options are in lower case in a sequence of the model, but not in the identity of a column. */
export const createSequence = (
  node: SharedNode<'Create_sequence'>,
  settings: ScriptSettings,
  { start, ...options }: DdlProperties,
): readonly DdlCommand[] => {
  const { schemaName, name } = readPathName(node.sequence_name(), settings);
  const data = {
    sequenceName: name,
    ifNotExist: node.if_not_exists() !== null,
    start,
    sharing: readSharing(node.sharing_clause()),
    ...Object.fromEntries(
      Object.entries(options).map(([key, value]) => [key, typeof value === 'string' ? value.toLowerCase() : value]),
    ),
  };
  return [{ type: 'updateBucketGroupItem', groupKeyword: 'sequences', schemaName, data }];
};

/** An option without a number: `NOCYCLE`, `NO CYCLE`, `SCALE EXTEND`. A missing limit needs no property. */
export const readSequenceWords = (words: string): DdlProperties => {
  const [option = '', extension] = words.split(' ');
  if (option === 'SCALE' || option === 'SHARD') {
    const property = option.toLowerCase();
    return { [property]: option, ...(extension && { [`${property}Extend`]: extension }) };
  }
  const property = propertiesOfOptions[words.replace(/^NO ?/, '')];
  return property ? { [property]: words } : {};
};

const propertiesOfOptions: Readonly<Record<string, string>> = {
  CACHE: 'cache',
  CYCLE: 'cycle',
  ORDER: 'order',
  KEEP: 'keep',
  SCALE: 'scale',
  SHARD: 'shard',
  SESSION: 'type',
  GLOBAL: 'type',
};
