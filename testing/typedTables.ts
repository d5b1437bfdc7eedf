import type { Entity } from '../model/entity.ts';
import { getField } from '../modelling/items/newFields.ts';
import { setPrimaryKey } from '../modelling/keys/setPrimaryKey.ts';
import { exampleTarget as target } from './examplePlugin.ts';

/**
 * A table as a person types it, from a line such as "invoice: tenant int, no int | payer": the columns of its key, and
 * the others. A column without a type has the one that every new column gets. Ids are "invoice" and "invoice.no".
 */
export const readTable = (line: string): Entity => {
  const [name = '', columns = ''] = line.split(': ');
  const [keys = [], others = []] = columns.split(/ ?\| ?/).map((part) =>
    part
      .split(', ')
      .filter(Boolean)
      .map((column) => column.split(' ')),
  );
  const properties = [...keys, ...others].map(([column = '', type = 'varchar']) =>
    getField({ target, id: `${name}.${column}`, type, data: { name: column } }),
  );
  const fieldIds = keys.map(([column]) => `${name}.${column}`);
  return setPrimaryKey({ target, entity: { id: name, type: 'object', collectionName: name, properties }, fieldIds });
};
