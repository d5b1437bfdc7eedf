/*
 * Builds the notice about added objects whose names are taken: it gathers the added ones that bear
 * the duplicate mark and puts their names into one text.
 */
import { shortenList } from '../../common/shortenList.ts';
import { getText } from '../../config/texts/getText.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import { duplicateMark } from '../checks/checkNames.ts';
import { getMark } from '../checks/itemErrors.ts';
import { getName } from '../items/idToNames.ts';
import { getObjects } from './links.ts';

/**
 * The kind selects the objects, while category and keyword select the mark. Model definitions are
 * looked up as fields.
 */
const namedKinds = [
  ['bucket', 'bucket', 'name'],
  ['collection', 'collection', 'collectionName'],
  ['view', 'view', 'name'],
  ['modelDefinition', 'field', 'name'],
] as const;

/** What comes keeps its name, also where the model has that already. A script of such a model fails. */
export const describeNamesakes = (model: Model, addedIds: ReadonlySet<Id>): readonly string[] => {
  // An object that was there before isn't named, even if it bears the same mark.
  const names = namedKinds.flatMap(([kind, category, keyword]) =>
    getObjects(model, kind)
      .filter((object) => addedIds.has(object.id) && getMark(object, category, keyword) === duplicateMark)
      .map(getName),
  );

  return names.length > 0 ? [getText(undefined, 'POLYGLOT___NAMESAKES', { names: shortenList(names).join(', ') })] : [];
};
