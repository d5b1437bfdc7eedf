/*
 * Turns views as a server or a dump describes them into views of the model. Each is tied to its
 * source collection by id and gets its pipeline as JSON text, from which generateViewFromPipeline
 * then makes the result.
 */
import { getTargetText } from '../../config/texts/getText.ts';
import type { Id } from '../../model/ids.ts';
import type { View } from '../../model/view.ts';
import { getView } from '../../modelling/items/newEntities.ts';
import type { Values } from '../drafts/draft.ts';
import type { ModelParts, PartsRequest, ReadWarning } from '../reading/reader.ts';
import { readCollation } from './collation.ts';
import { generateViewFromPipeline } from './pipeline/updateView.ts';

/** A view as a server or a dump describes it. */
export interface FoundView {
  readonly name: string;
  readonly options: Values;
}

/** Where the views are: beside the collections that they may be based on. */
interface ViewPlace extends Pick<ModelParts, 'collections'> {
  readonly bucketId?: Id;
  readonly warn: (warning: ReadWarning) => void;
}

export const readViews = (
  request: PartsRequest,
  views: readonly FoundView[],
  { collections = [], bucketId, warn }: ViewPlace,
): readonly View[] => {
  const { target } = request;
  const ids = new Map(collections.map(({ collectionName, id }) => [collectionName, id]));
  // The pipeline is read against the collections that were passed in, not those of the request's
  // model.
  const model = { ...request.model, collections };

  return views.flatMap(({ name, options: { viewOn, pipeline = [], collation } }) => {
    const sourceId = ids.get(String(viewOn));
    // `viewOn` has to hold an id, so a view without a known source is skipped with a warning, and
    // the others are still read. This also concerns a view based on another view, as only
    // collections have ids here.
    if (!sourceId) {
      warn({
        message: getTargetText(target, 'READING___VIEW_WITHOUT_SOURCE', { name, source: String(viewOn) }),
        skipped: 'view',
        unreadName: name,
      });
      return [];
    }
    const place = bucketId === undefined ? {} : { bucketId };
    const data = { name, ...place, viewOn: sourceId, pipeline: JSON.stringify(pipeline), ...readCollation(collation) };
    return generateViewFromPipeline({ target, model, view: getView({ target, data }) });
  });
};
