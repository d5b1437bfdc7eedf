/*
 * Turns a model into the script that the application's own writer gives for a dialect. The model
 * is first brought into the writer's form, then its collections and views are grouped by their
 * bucket, and the writer gets these groups together with a minimal job. The writer is imported
 * only after the early return, so an empty model never loads it.
 */
import { readDialect } from '../../config/writtenDialect.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Model } from '../../model/model.ts';
import { asOwnModel } from '../writing/asOwnModel.ts';

/**
 * The script that the application itself writes of a model in a dialect. Nothing if it writes none there, or the model
 * is empty.
 */
export const writeOwnScript = async (
  { target, model: given }: { readonly target: TargetConfigs; readonly model: Model },
  ddlType: string,
): Promise<string | undefined> => {
  const { collections = [], views = [] } = given;
  if (!readDialect(ddlType) || collections.length + views.length === 0) return undefined;

  const model = asOwnModel(given);
  const entities = Map.groupBy(model.collections ?? [], ({ bucketId = '' }) => bucketId);
  const shown = Map.groupBy(model.views ?? [], ({ bucketId = '' }) => bucketId);
  // The first group has no container and takes what has no `bucketId`, under the key ''.
  const containers = [undefined, ...(model.buckets ?? [])].map((container) => ({
    ...(container && { container }),
    entities: entities.get(container?.id ?? '') ?? [],
    views: shown.get(container?.id ?? '') ?? [],
  }));
  const { ddlWriter } = await import('./writing/ddlWriter.ts');
  const job = {
    target,
    model,
    kind: { name: '', ddlType },
    format: undefined,
    options: {},
    progress: async () => {},
    callPlugin: () => Promise.reject(new Error('This script needs no plugin')),
  };
  // Only the group without a container may be dropped for being empty. Empty buckets stay.
  const isUsed = (chosen: (typeof containers)[number]): boolean =>
    chosen.container !== undefined || chosen.entities.length + chosen.views.length > 0;
  const script = await ddlWriter.model?.(job, containers.filter(isUsed));
  return typeof script === 'string' ? script : undefined;
};
