import { toPlainError } from '../../common/messages/plainError.ts';
import { checkFeature } from '../../config/features/features.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { Container } from '../../model/container.ts';
import { getNewGuid, type Id } from '../../model/ids.ts';
import { omit, textOf } from '../../model/objects.ts';
import { mapProperties } from '../../model/treeWalks.ts';
import type { View } from '../../model/view.ts';
import type { ModelOfTarget } from '../../modelling/edits/modelOfTarget.ts';
import type { ReadWarning } from '../reading/reader.ts';
import { nameKnownObjects } from '../sql/toModel/conversion.ts';
import { reverseView, type ViewPackage } from '../sql/views/reverseView.ts';
import type { EntityPackage } from './packages.ts';

interface ViewsOfPackages extends ModelOfTarget {
  readonly packages: readonly EntityPackage[];
  readonly containers: ReadonlyMap<string, Container>;
  readonly warn: (warning: ReadWarning) => void;
}

/**
 * Reads the views one after the other, since a view may select from earlier ones. If a statement is refused, this is
 * reported, and the view is created from its other descriptions: it must not keep a whole database from being read.
 */
export const readViews = async ({ target, model, packages, containers, warn }: ViewsOfPackages) => {
  const views: View[] = [];
  // A plugin may return an id twice, but ids must be unique in a model.
  const takenIds = new Set<Id>();
  const claimId = (id: Id): Id => {
    const free = takenIds.has(id) ? getNewGuid() : id;
    takenIds.add(free);
    return free;
  };
  const known = nameKnownObjects({ model, earlier: [] });
  for (const { container, views: described } of checkFeature(target, 'views.enabled') ? packages : []) {
    const bucketId = containers.get(container)?.id;
    for (const given of described) {
      const id = claimId(textOf(given.id) || getNewGuid());
      const read = (viewData: ViewPackage) =>
        reverseView({ target, model: { ...model, views }, viewData: { ...viewData, id }, bucketId, known });

      const made = await read(given).catch((error: unknown) => {
        const words = { name: given.name ?? '', reason: toPlainError(error).message.replace(/\.$/, '') };
        warn({ message: getTargetText(target, 'DATABASE_SESSION___STATEMENT_REFUSED', words), skipped: 'statement' });
        const query = findQuery(given.ddl?.script);
        const data = { ...(query && { selectStatement: query }), ...given.data };
        return read({ ...(query && { query }), ...omit(given, ['ddl']), data }).catch(() =>
          read({ ...omit(given, ['ddl', 'query', 'jsonSchema']), data }),
        );
      });
      const properties = mapProperties(made.properties, (field) => ({ ...field, id: claimId(field.id) }));
      const view = { ...made, properties };
      views.push(view);
      known.knownViews.add(
        { schemaName: containers.get(container)?.code || container || undefined, name: String(view.code || view.name) },
        view,
      );
    }
  }
  return views;
};

/** The query in a statement that can't be read as a whole. */
const findQuery = (script = ''): string | undefined =>
  /\sAS\s*((?:\(\s*){0,9}(?:SELECT|WITH)\s.*?)[;\s]*$/is.exec(script)?.[1];
