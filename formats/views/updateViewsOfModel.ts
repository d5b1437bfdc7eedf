import type { Model } from '../../model/model.ts';
import type { ModelOfTarget } from '../../modelling/edits/modelOfTarget.ts';
import { updatePipelinesAfterEdit } from '../mongoDb/pipeline/updatePipelinesAfterEdit.ts';
import { hasPipelines } from '../mongoDb/pipeline/updateView.ts';
import { updateQueriesAfterEdit } from '../sql/views/updateQueriesAfterEdit.ts';

/**
 * Brings the views of an edited model up to date with the names and fields of what they read, and their queries with the
 * fields that somebody has edited.
 */
export const updateViewsOfModel = (edit: ModelOfTarget & { readonly before: Model }): Model =>
  hasPipelines(edit.target) ? updatePipelinesAfterEdit(edit) : updateQueriesAfterEdit(edit);
