/*
 * Builds one warning from the objects that are marked as duplicates in the updated model and whose
 * names differ from those they had before.
 */
import { shortenList } from '../../../common/shortenList.ts';
import { getText } from '../../../config/texts/getText.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import { duplicateMark } from '../../checks/checkNames.ts';
import { getMark } from '../../checks/itemErrors.ts';
import { getName } from '../../items/idToNames.ts';
import { getObjects } from '../links.ts';

/**
 * The kind finds the objects; category and keyword find the mark, and entities keep their name
 * under another keyword.
 */
const namedKinds = [
  ['bucket', 'bucket', 'name'],
  ['collection', 'collection', 'collectionName'],
  ['view', 'view', 'name'],
  ['modelDefinition', 'field', 'name'],
] as const;

/** What comes or is renamed keeps its name, also where the model has that already. A script of such a model fails. */
export const describeNamesakes = (before: Model, after: Model): readonly string[] => {
  // Objects are matched by id, so a duplicate that kept its name isn't told again, while a new one
  // is compared with an empty object.
  const names = namedKinds.flatMap(([kind, category, keyword]) =>
    getObjects(after, kind)
      .filter((object) => getMark(object, category, keyword) === duplicateMark)
      .filter((object) => getName(object) !== getName(indexById(getObjects(before, kind)).get(object.id) ?? {}))
      .map(getName),
  );

  return names.length > 0 ? [getText(undefined, 'POLYGLOT___NAMESAKES', { names: shortenList(names).join(', ') })] : [];
};
