/*
 * Plans the update, warns about what a person should know, and joins notes and statements into one
 * script. The plan decides the tone: with a once part, the renames and the second part are offered
 * for running by hand; otherwise the running steps are written together and only the rest is
 * offered. The explain functions pick one text each, and an empty text leaves its comment out.
 * Moved columns come at the very end.
 */
import { getText } from '../../../../config/texts/getText.ts';
import { commentLines, isComment } from '../../../writing/comments.ts';
import { type Delta, deltaGroups } from '../../../delta/delta.ts';
import type { ScriptJob } from '../../../writing/writer.ts';
import { explainDrops } from '../../../writing/drops.ts';
import type { Change, DdlJob } from '../provider.ts';
import { withProvider } from '../providers/providers.ts';
import { isActive } from '../lists.ts';
import { joinStatements } from '../statements.ts';
import { joinFilled, when } from '../values.ts';
import { planUpdate, type UpdatePlan } from './planUpdate.ts';
import { commentParts, withReason, writeOffered, writeTogether } from './common/steps.ts';

/** Writes the script that changes a database with the old model into one with the new model: wholly, or not at all. */
export const generateAlterScript = (given: ScriptJob, delta: Delta): string => {
  // The wrapped warn has to be in the job before planUpdate gets it, so that repeated warnings are
  // dropped during planning as well as below.
  const job = { ...withProvider(given), warn: warnOnce(given) };
  const plan = planUpdate(job, delta);
  // The default only serves the loops. Whether there is a once part is asked of plan.once itself,
  // so an empty list still counts as one.
  const { running, once = [], offered, moved, note: place } = plan;
  const copying = moved ? explainMoved(moved) : '';
  // An empty text also drops the heading above the second part further down.
  const secondPart = plan.once ? explainSecondPart(plan) : '';
  const note = plan.once
    ? joinFilled([getText('SCRIPTS___RENAMES_ONCE'), secondPart], ' ')
    : explainDeletions(job, plan);
  for (const text of [note, place, copying]) if (text) job.warn(text);
  for (const { change } of [...running, ...once, ...offered]) {
    const warning = change.warning ?? (change.leftOut && explainInOneLine(change));
    if (warning) job.warn(warning);
  }
  // Only running steps are divided. An offered step that comes last stays among the offered ones.
  const { now = [], last = [] } = Object.groupBy(running, ({ change }) => (change.comesLast ? 'last' : 'now'));
  // One active change that can share a transaction gives no note; two do. Commented changes and
  // those that run alone aren't counted.
  const isLocking =
    job.provider.undoesFailures && now.filter(({ change }) => isActive(change) && !change.runsAlone).length > 1;
  const statements = [
    ...writeTogether(job, now),
    ...writeOffered(job, once),
    when(secondPart, commentLines(getText('SCRIPTS___SECOND_PART'), '-- ')),
    ...writeOffered(job, offered),
    ...last.map(({ change }) => commentParts(withReason(change))),
    commentLines(copying, '-- '),
    ...writeOffered(job, moved?.steps ?? []),
  ];
  // A script of nothing but comments, or without statements, gets no opening.
  const opening = statements.every(isComment) ? '' : job.provider.beginScript;
  const script = joinStatements([
    ...[note, when(isLocking, getText('SCRIPTS___ONE_TRANSACTION')), place].map((each) => commentLines(each, '-- ')),
    opening,
    ...statements,
  ]);
  return `${script || explainEmptyScript(delta)}\n`;
};

/** Both halves of an update may leave out the same. */
const warnOnce = ({ warn }: ScriptJob) => {
  const known = new Set<string>();
  return (warning: string): void => {
    // The text itself is the key, so two warnings that differ in one character both get through.
    if (!known.has(warning)) warn?.(warning);
    known.add(warning);
  };
};

/** Why a change is only a comment, and what it would do. */
const explainInOneLine = (change: Change): string =>
  withReason(change)
    .replaceAll(/^(?:-- )+/gm, '')
    .replaceAll(/\s+/g, ' ');

const explainDeletions = (
  job: DdlJob,
  { running, offered, onlyOffersDeletions, unfilled = [] }: UpdatePlan,
): string => {
  // The order of these cases matters: columns that still need values hide the texts about
  // deletions, and deletions that run hide those that are only offered.
  if (unfilled.length > 0) return getText('SCRIPTS___FILL_COLUMNS', { columns: unfilled.join(', ') });
  const isDeleting = running.some(({ change }) => isActive(change) && change.losesData);
  if (isDeleting) return `${explainDrops(job)} ${getText('SCRIPTS___BEGINS_AGAIN')}`;
  return when(
    offered.some(({ change }) => isActive(change)),
    onlyOffersDeletions ? getText('SCRIPTS___DELETES_AFTER_VALUES') : explainDrops(job, 'SCRIPTS___DELETES_IN_LINES'),
  );
};

/** Of a script that a person runs by hand. Deletions stand apart there, too. */
const explainSecondPart = ({ offered, onlyOffersDeletions, unfilled = [] }: UpdatePlan): string => {
  // Missing values come first here, too. Without them, the part is explained only if it offers
  // something active.
  if (unfilled.length > 0) return getText('SCRIPTS___SECOND_PART_NEEDS_VALUES', { columns: unfilled.join(', ') });
  return when(
    offered.some(({ change }) => isActive(change)),
    getText(onlyOffersDeletions ? 'SCRIPTS___DELETES_AFTER_VALUES' : 'SCRIPTS___SECOND_PART_DELETES'),
  );
};

const explainMoved = ({ names, tables }: NonNullable<UpdatePlan['moved']>): string => {
  const columns = names.join(', ');
  return tables.length > 0
    ? getText('SCRIPTS___MOVED_FROM_TABLES', { columns, tables: tables.join(', ') })
    : getText('SCRIPTS___MOVED_COLUMNS', { columns });
};

/** Without this comment, an empty script for a difference, such as in business names, would look like a fault. */
const explainEmptyScript = (delta: Delta): string =>
  deltaGroups.some((group) => delta[group].old.length + delta[group].new.length > 0)
    ? commentLines(getText('SCRIPTS___NOTHING_TO_ALTER'), '-- ')
    : '';
