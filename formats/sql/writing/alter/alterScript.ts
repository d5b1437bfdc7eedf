import { getText } from '../../../../config/texts/getText.ts';
import { commentLines, isComment } from '../../../writing/comments.ts';
import { type Delta, deltaGroups } from '../../../delta/delta.ts';
import type { ScriptJob } from '../../../writing/writer.ts';
import { explainDrops } from '../../../writing/drops.ts';
import type { DdlJob } from '../provider.ts';
import { withProvider } from '../providers/providers.ts';
import { isActive } from '../lists.ts';
import { joinStatements } from '../statements.ts';
import { when } from '../values.ts';
import { planUpdate } from './planUpdate.ts';
import { commentParts, type Step, writeOffered, writeTogether } from './statements/steps.ts';

/** Writes the script that changes a database with the old model into one with the new model: wholly, or not at all. */
export const generateAlterScript = (given: ScriptJob, delta: Delta): string => {
  const job = withProvider(given);
  const { running, offered, isOnce, note: place } = planUpdate(job, delta);
  const note = isOnce ? getText('SCRIPTS___RENAMES_ONCE') : explainDeletions(job, running, offered);
  if (note) job.warn?.(note);
  const { now = [], last = [] } = Object.groupBy(running, ({ change }) => (change.comesLast ? 'last' : 'now'));
  const isLocking =
    job.provider.undoesFailures && now.filter(({ change }) => isActive(change) && !change.runsAlone).length > 1;
  const statements = [
    ...writeTogether(job, now),
    ...writeOffered(job, offered),
    ...last.map(({ change }) => commentParts(change.statement)),
  ];
  const opening = statements.every(isComment) ? '' : job.provider.beginAlteration;
  const script = joinStatements([
    ...[note, when(isLocking, getText('SCRIPTS___ONE_TRANSACTION')), place].map((each) => commentLines(each, '-- ')),
    opening,
    ...statements,
  ]);
  return `${script || explainEmptyScript(delta)}\n`;
};

const explainDeletions = (job: DdlJob, running: readonly Step[], offered: readonly Step[]): string => {
  const isDeleting = running.some(({ change }) => isActive(change) && change.losesData);
  if (isDeleting) return `${explainDrops(job)} ${getText('SCRIPTS___BEGINS_AGAIN')}`;
  return when(
    offered.some(({ change }) => isActive(change)),
    explainDrops(job, 'SCRIPTS___DELETES_IN_LINES'),
  );
};

/** Without this comment, an empty script for a difference, such as in business names, would look like a fault. */
const explainEmptyScript = (delta: Delta): string =>
  deltaGroups.some((group) => delta[group].old.length + delta[group].new.length > 0)
    ? commentLines(getText('SCRIPTS___NOTHING_TO_ALTER'), '-- ')
    : '';
