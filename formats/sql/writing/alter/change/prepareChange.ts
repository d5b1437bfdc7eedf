import type { Entity } from '../../../../../model/entity.ts';
import type { Id } from '../../../../../model/ids.ts';
import { indexById } from '../../../../../model/indexById.ts';
import { mapList } from '../../../../../model/lists.ts';
import { withNote } from '../../../../../model/systemData.ts';
import type { View } from '../../../../../model/view.ts';
import type { Delta } from '../../../../delta/delta.ts';
import { describeView } from '../../describeView.ts';
import { withConditionalKeys } from '../../emptyRows.ts';
import type { DdlJob } from '../../provider.ts';
import { createJobs, type Jobs, withSeparateKeys } from '../common/jobs.ts';
import { type JoinedColumn, keepJoinedTypes } from './joinedTypes.ts';
import { judgeKeys } from './judgedKeys.ts';
import { withListedKeys } from './listedKeys.ts';
import { findLostNames, withoutLostNotes } from './lostNames.ts';
import { withAllNeighbours } from './neighbours.ts';
import { keepMovedColumns, type MovedColumns } from './movedColumns.ts';
import { deleteReplaced } from './replaced.ts';
import { restoreSchemaSpelling } from './schemaSpelling.ts';
import { keepTablesInPlace } from './stayingTables.ts';
import { createOnlyMissing, deactivateWithColumns } from './switchedOn.ts';

/** The whole change, with all that either model tells of it, and as far as the database can make it. */
export interface PreparedChange {
  readonly jobs: Jobs;
  readonly delta: Delta;
  /** Columns that keep their types for good, since the database refuses the new one at the other end of a foreign key. */
  readonly joined: readonly JoinedColumn[];
  readonly moved: MovedColumns | undefined;
  /** What a person has to know of tables that can't move. */
  readonly note: string;
}

export const prepareChange = (job: DdlJob, given: Delta): PreparedChange => {
  const { canMoveTable, canRenameSchemas } = job.provider;
  const judged = deactivateWithColumns(judgeKeys(withoutLostNotes(given), job.dialect));
  const { delta: placed, note } = keepTablesInPlace(judged, canMoveTable);
  const spelled = canRenameSchemas ? placed : restoreSchemaSpelling(placed);
  const whole = withAllNeighbours(createOnlyMissing(job, deleteReplaced(spelled)));
  const { joined, ...settled } = keepJoinedTypes(job, listKeys(withSeparateKeys(job), whole));
  const { delta, moved } = keepMovedColumns(job, settled);
  const jobs = moved ? createJobs(job, delta) : settled.jobs;
  const present = withRenamedExpressions(jobs, delta);
  // A query can't read a moved column where it was, although the database still has it there.
  const final = moved ? settled : { jobs, delta: present };
  return { jobs, delta: noteLostNames(present, final), joined, moved, note };
};

const listKeys = (job: DdlJob, delta: Delta): Delta => {
  const { entities } = delta;
  const isKept = ({ id }: Entity): boolean => indexById(entities.old).has(id) && indexById(entities.new).has(id);
  const change = (side: 'old' | 'new') => {
    const own = { ...job, model: delta[side] };
    const list = (given: Entity): Entity => {
      const entity = withConditionalKeys(own, given);
      return side === 'old' || isKept(entity) ? withListedKeys(own, entity) : entity;
    };
    return {
      model: { ...delta[side], collections: mapList(delta[side].collections ?? [], list) },
      entities: mapList(entities[side], list),
    };
  };
  const [old, present] = [change('old'), change('new')];
  return {
    ...delta,
    old: old.model,
    new: present.model,
    entities: { old: old.entities, new: present.entities },
  };
};

/** What checks and the like say in the new model may have old names of columns. */
const withRenamedExpressions = ({ present: { model } }: Jobs, delta: Delta): Delta => {
  const tables = indexById(model.collections);
  const entities = mapList(delta.entities.new, (entity) => tables.get(entity.id) ?? entity);
  return { ...delta, new: model, entities: { ...delta.entities, new: entities } };
};

/** By its unchanged text, a query is known that nobody has adapted. So it is found before the change is divided. */
const noteLostNames = (given: Delta, { jobs, delta }: { readonly jobs: Jobs; readonly delta: Delta }): Delta => {
  const { views } = given;
  const describe = (job: DdlJob, id: Id) => {
    const view = indexById(job.model.views).get(id);
    return view && describeView(job, view);
  };
  const note = (view: View): View => {
    const described = describe(jobs.present, view.id);
    const names = described ? findLostNames({ jobs, delta }, described, describe(jobs.old, view.id)) : [];
    return names.length > 0 ? withNote(view, 'lostNames', names) : view;
  };
  return { ...given, views: { old: views.old, new: mapList(views.new, note) } };
};
