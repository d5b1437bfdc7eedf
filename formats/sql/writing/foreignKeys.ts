import { getText } from '../../../config/texts/getText.ts';
import { getNameInDatabase } from '../../../modelling/items/idToNames.ts';
import { getDefinitionByReference, isReference } from '../../../modelling/navigation.ts';
import { describeColumn } from './describeTable.ts';
import type { Column, DdlJob, ForeignKey, KeyPart, SchemaObject, Statement } from './provider.ts';
import { joinFilled } from './values.ts';

/**
 * Writes a foreign key for an existing table. If the database would refuse it, it becomes a comment with the reason.
 */
export const writeForeignKey = (job: DdlJob, key: ForeignKey): Statement => {
  const { statement, isActivated } = job.provider.createForeignKey(key);
  if (!isActivated || !pairsOtherTypes(job, key)) return { statement, isActivated };

  const { schema, name } = key.foreignTable;
  job.warn?.(getText('SCRIPTS___NAMED_UNEQUAL_KEY', { name: joinFilled([schema.name, name, key.name], '.') }));
  return { statement: `${getText('SCRIPTS___UNEQUAL_KEY')}\n${statement}`, isActivated: false };
};

/**
 * Whether the key joins columns of different types. Databases refuse such a key, and with it the table that contains
 * it.
 */
export const pairsOtherTypes = (
  job: DdlJob,
  { foreignTable, foreignKey, primaryTable, primaryKey }: ForeignKey,
): boolean => {
  const { provider, model } = job;
  if (!provider.holdsColumns) return false;

  // For a table that doesn't change, a delta may lack the definitions.
  const find = ({ properties: { properties = [] } }: SchemaObject, part: KeyPart | undefined): Column | undefined => {
    const field = properties.find((each) => getNameInDatabase(each) === part?.name);
    const isKnown = field && (!isReference(field) || getDefinitionByReference(field, model, 'shown'));
    return isKnown ? describeColumn(job, field) : undefined;
  };
  return foreignKey.some((part, place) => {
    const own = find(foreignTable, part);
    const other = find(primaryTable, primaryKey[place]);
    if (!own || !other) return false;
    const { types } = provider.hydrateAlterColumn({ old: other, new: own }, foreignTable);
    return types.old.replace(/\(.*/, '') !== types.new.replace(/\(.*/, '');
  });
};
