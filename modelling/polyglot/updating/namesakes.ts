import { shortenList } from '../../../common/shortenList.ts';
import { getText } from '../../../config/texts/getText.ts';
import { mapList } from '../../../model/lists.ts';
import type { Model } from '../../../model/model.ts';
import { withChanges } from '../../../model/objects.ts';
import { findNameFaults } from '../../checks/namesInDatabase.ts';
import type { ModelOfTarget } from '../../edits/modelOfTarget.ts';
import { asOwnItem } from '../asOwnItem.ts';

/**
 * Describes names that stand twice after an update: new and renamed items keep their names from the source, even if the
 * model has them already. A script of such a model would fail.
 */
export const describeNamesakes = ({ target, model: after }: ModelOfTarget, before: Model): readonly string[] => {
  const [now, then] = [after, before].map((model) => findNameFaults({ target, model: showWhole(model) }).repeated);
  const known = new Set(then);
  const names = (now ?? []).filter((each) => !known.has(each));

  return names.length > 0 ? [getText('POLYGLOT___NAMESAKES', { names: shortenList(names).join(', ') })] : [];
};

const showWhole = (model: Model): Model => {
  const { collections, definitions } = model;
  return withChanges(model, {
    ...(collections && { collections: mapList(collections, (entity) => asOwnItem(model, entity)) }),
    ...(definitions && { definitions: asOwnItem(model, definitions) }),
  });
};
