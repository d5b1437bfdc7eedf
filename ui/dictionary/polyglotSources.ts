/*
 * Reads the models that the open one is linked to, one after the other, and turns them into the
 * sources that a publication uses for lineage. A link that can't be read costs a warning, not the
 * publication. The lookup of the last domain serves both these models and the open one: it takes
 * the first domain id that it finds, entities before containers.
 */
import { isCancellation } from '../../common/cancellation.ts';
import { getText } from '../../config/texts/getText.ts';
import type { PolyglotSource } from '../../formats/dataDictionary/assets.ts';
import type { Model } from '../../model/model.ts';
import { recordOrEmpty, textOf } from '../../model/objects.ts';
import { getLinks } from '../../modelling/polyglot/links.ts';
import { getPathOfLink, readPolyglotModel } from '../polyglot/sources.ts';
import type { Thunk } from '../store/store.ts';

interface FoundSources {
  readonly sources: readonly PolyglotSource[];
  /** A sentence for each that can't be read. */
  readonly warnings: readonly string[];
}

export const noSources: FoundSources = { sources: [], warnings: [] };

/** The polyglot models that the open one derives from, as the dictionary knows them. */
export const findPolyglotSources: Thunk<Promise<FoundSources>> = async function findPolyglotSourcesAction(
  dispatch,
  getState,
) {
  const sources: PolyglotSource[] = [];
  const warnings: string[] = [];
  for (const link of getLinks(getState().mainModel)) {
    // A link without a stored model name goes by its path, in the source as well as in a warning.
    const { id: linkId = '', vodaravoModelName: name = link.vodaravoModelPath } = link;
    try {
      const { model } = await dispatch(readPolyglotModel(dispatch(getPathOfLink(link))));
      sources.push({ name, linkId, modelId: model.id, domainId: findDomainId(model) });
    } catch (error) {
      // A cancel has to end the whole publication, so it must not become a warning like other
      // failures.
      if (isCancellation(error)) throw error;
      // One warning is enough for writeScript to pass hasAllSources as false.
      warnings.push(getText('DATA_DICTIONARY___SOURCE_NOT_READ', { name }));
    }
  }
  return { sources, warnings };
};

/** Where it was published last. */
export const findDomainId = ({ buckets = [], collections = [] }: Model): string | undefined =>
  [...collections, ...buckets]
    .map((item) => textOf(recordOrEmpty(recordOrEmpty(item)['collibraMetadata'])['domainId']))
    .find(Boolean);
