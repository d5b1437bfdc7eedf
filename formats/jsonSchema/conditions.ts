import { getJsonSchemaDraft, hasOwnDraft } from '../../config/descriptors/jsonSchemaDrafts.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Model } from '../../model/model.ts';
import { isExistingType } from '../../modelling/fieldTypes/fieldTypes.ts';
import { isOfLaterDraft } from './keywords.ts';

/** Whether a model's schemas can say "if", "then" and "else". */
export const canHaveConditions = (target: TargetConfigs, model: Model): boolean =>
  isExistingType(target, 'conditional') &&
  !(hasOwnDraft(model) && isOfLaterDraft('if', getJsonSchemaDraft({ target, model })));
