import { getText } from '../../../config/texts/getText.ts';
import { getNameInDatabase } from '../../../modelling/items/idToNames.ts';
import { getDefinitionByReference, isReference } from '../../../modelling/navigation.ts';
import { describeColumn } from './describeTable.ts';
import type { Column, DdlJob, ForeignKey, KeyPart, SchemaObject, Statement } from './provider.ts';
import { joinFilled } from './values.ts';

/** For a table that stands. One that the database refuses becomes a comment that says why. */
export const writeForeignKey = (job: DdlJob, key: ForeignKey): Statement => {
  const { statement, isActivated } = job.provider.createForeignKey(key);
  if (!isActivated || !pairsOtherTypes(job, key)) return { statement, isActivated };

  const { schema, name } = key.foreignTable;
  job.warn?.(getText('SCRIPTS___NAMED_UNEQUAL_KEY', { name: joinFilled([schema.name, name, key.name], '.') }));
  return { statement: `${getText('SCRIPTS___UNEQUAL_KEY')}\n${statement}`, isActivated: false };
};

/** A database that holds its columns refuses such a key, and with it the table that it stands in. */
export const pairsOtherTypes = (
  job: DdlJob,
  { foreignTable, foreignKey, primaryTable, primaryKey }: ForeignKey,
): boolean => {
  const { provider, model } = job;
  if (!provider.holdsColumns) return false;

  // Of a table that stays as it is, a delta may lack the definitions.
  const find = ({ properties: { properties = [] } }: SchemaObject, part: KeyPart | undefined): Column | undefined => {
    const field = properties.find((each) => getNameInDatabase(each) === part?.name);
    const isKnown = field && (!isReference(field) || getDefinitionByReference(field, model));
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
