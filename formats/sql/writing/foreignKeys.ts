import { getText } from '../../../config/texts/getText.ts';
import { indexById } from '../../../model/indexById.ts';
import type { RelationshipRecord } from '../../../model/relationship.ts';
import { getNameInDatabase } from '../../../modelling/items/idToNames.ts';
import { isItemActivated } from '../../writing/deactivated.ts';
import { describeForeignKey, describeObject } from './describeTable.ts';
import type { DdlJob } from './provider.ts';
import type { ForeignKey, SchemaObject, Statement } from './sqlObjects.ts';
import { joinFilled } from './values.ts';

/**
 * Writes a foreign key for an existing table. If the database would refuse it, it becomes a comment with the reason.
 */
export const writeForeignKey = (job: DdlJob, key: ForeignKey): Statement => {
  const { statement, isActivated } = job.provider.createForeignKey(key);
  if (!key.fault) return { statement, isActivated };

  const reason = explainFault(job, { ...key, table: key.foreignTable, fault: key.fault });
  return { statement: `${reason}\n${statement}`, isActivated: false };
};

/** The reason why a relationship is no foreign key, where it has no pairs of columns that a statement could show. */
export const explainUnfinishedKey = (job: DdlJob, relationship: RelationshipRecord): readonly Statement[] => {
  const child = indexById(job.model.collections).get(relationship.childCollection ?? '');
  const fault = child && isItemActivated(relationship) && job.findKeyFault(relationship);
  if (!fault || describeForeignKey(job, relationship)) return [];

  const name = getNameInDatabase(relationship);
  return [{ statement: explainFault(job, { name, table: describeObject(job, child), fault }), isActivated: false }];
};

interface Faulty {
  readonly name: string;
  readonly table: SchemaObject;
  readonly fault: string;
}

const explainFault = ({ warn }: DdlJob, { name, table, fault }: Faulty): string => {
  const fullName = joinFilled([table.schema.name, table.name, name], '.');
  const reason = getText('SCRIPTS___NO_FOREIGN_KEY', { name: fullName, reason: fault });
  warn?.(reason);
  return reason;
};
