/*
 * Plans a denormalization of the given model with options drawn by `pick`, and passes it through
 * `denormalize` and `atOnce` to `showDenormalized`, which makes the thunk.
 */
import { atOnce } from '../../common/breathe.ts';
import { denormalize } from '../../modelling/denormalization/denormalize.ts';
import { canDenormalize } from '../../modelling/denormalization/embeddings.ts';
import { planDenormalization } from '../../modelling/denormalization/plan.ts';
import { createModelSource } from '../../modelling/lineage/sources.ts';
import { showDenormalized } from '../../ui/denormalization/suggestDenormalization.ts';
import type { Thunk } from '../../ui/store/store.ts';
import type { Chance } from './chance.ts';

/**
 * The plan is made on this call, not on dispatch. One of the five lists is empty, so an even
 * `pick` keeps four entities in five, and the set may end up empty.
 */
export const denormalizeSome = ({ pick, model, target }: Chance): Thunk =>
  showDenormalized(
    atOnce(
      denormalize(
        planDenormalization({
          target: pick([target].filter(canDenormalize)),
          model,
          modelSource: createModelSource('denormalization'),
          entityIds: new Set(model.collections?.flatMap(({ id }) => pick([[id], [id], [id], [id], []]))),
          favorEmbedding: pick(['document', 'array'] as const),
          cascadingLevels: pick([0, 1, 3]),
          twoWayReferencing: pick([true, false]),
        }),
      ),
    ),
  );
