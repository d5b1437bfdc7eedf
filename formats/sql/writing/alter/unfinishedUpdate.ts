import { getText } from '../../../../config/texts/getText.ts';
import type { Container } from '../../../../model/container.ts';
import type { Entity } from '../../../../model/entity.ts';
import { indexById } from '../../../../model/indexById.ts';
import { describeSchema, describeTable } from '../describeTable.ts';
import { isActive } from '../lists.ts';
import { nameFully, toNameKey } from '../order.ts';
import type { Sign } from '../provider.ts';
import { createTableDdl } from '../statements.ts';
import { joinFilled } from '../values.ts';
import type { Jobs } from './common/jobs.ts';
import type { PlannedSteps } from './statements/listSteps.ts';
import { findSign, handsNamesOn } from './repeatedChange.ts';
import { at, type Step } from './common/steps.ts';

interface GuardedSteps {
  /** What stops the script before it changes anything. */
  readonly checks: readonly Step[];
  readonly steps: readonly Step[];
  /** What the steps belong to. The first one is the whole update, and others may have run without the rest. */
  readonly parts: readonly Pick<PlannedSteps, 'jobs' | 'makesRoom'>[];
}

/**
 * Protects a database that can't take changes back from a second run, which would fail after it has removed something
 * that was to come back later, or would take names from what has them by now.
 */
export const refuseSecondRun = ({ checks, steps, parts }: GuardedSteps): readonly Step[] => {
  const [first, second] = [...checks, ...steps].filter(({ change }) => isActive(change));
  const [whole] = parts;
  if (!first || !second || !whole) return [...checks, ...steps];
  const handsOn = parts.some(({ jobs }) => handsNamesOn(jobs));
  const isHarmful = handsOn || parts.some(({ makesRoom }) => makesRoom);
  const signs = isHarmful ? parts.flatMap(({ jobs }) => findSign(jobs) ?? []) : [];
  const questions = new Map(signs.map((sign) => [nameSign(sign), sign]));
  const ask = ([name, sign]: readonly [string, Sign]): readonly Step[] => {
    const message = getText(sign.isNew ? 'SCRIPTS___HAS_RUN_BEFORE' : 'SCRIPTS___OTHER_DATABASE', { name });
    return at(sign.schema, whole.jobs.old.provider.refuseSecondRun(sign, message));
  };
  return [
    ...at(first.schema, [{ statement: getText('SCRIPTS___GOES_ON'), isActivated: false }]),
    ...[...questions].flatMap(ask),
    ...checks,
    ...(handsOn ? markUnfinished(whole.jobs, steps) : steps),
  ];
};

const nameSign = ({ schema, table, column = '' }: Sign): string =>
  joinFilled([table ? nameFully(table) : schema.name, column], '.');

/** As long as a table stands there, an earlier run has ended halfway. */
const markUnfinished = ({ old, present }: Jobs, steps: readonly Step[]): readonly Step[] => {
  const isKept = ({ id }: Container): boolean =>
    describeSchema(old, id).isActivated &&
    indexById(present.model.buckets).has(id) &&
    nameSchema(old, id) === nameSchema(present, id);
  const home = old.model.buckets?.find(isKept);
  const entity: Entity = {
    id: 'unfinished_update',
    collectionName: 'unfinished_update',
    ...(home && { bucketId: home.id }),
    properties: [{ id: 'run', name: 'run', type: 'int' }],
  };
  const table = describeTable(old, entity);
  const note = { statement: getText('SCRIPTS___UNFINISHED', { table: nameFully(table) }), isActivated: false };
  const create = { statement: createTableDdl(old, table, []), isActivated: true };
  const drop = old.provider.dropTable(table).map((change) => ({ ...change, losesData: false }));
  return [...at(table.schema, [note, create]), ...steps, ...at(table.schema, drop)];
};

const nameSchema = (job: Jobs['old'], id: string): string => {
  const { databaseName, name } = describeSchema(job, id);
  return toNameKey(databaseName, name);
};
