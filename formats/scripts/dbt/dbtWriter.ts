/*
 * Turns entities and views of a model into the YAML of a dbt project. Whatever is asked for ends
 * in `writeModels`, which first warns of what the result lacks, then gives namesakes longer names,
 * collects the schemas and has the plugin describe them. The longer names depend on the whole
 * model rather than on the chosen items.
 */
import { memoize } from '../../../common/memoize.ts';
import { shortenList } from '../../../common/shortenList.ts';
import { getWrittenDialect, readDialect } from '../../../config/writtenDialect.ts';
import { getTargetText, getText } from '../../../config/texts/getText.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Id } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import type { View } from '../../../model/view.ts';
import { getNameInDatabase } from '../../../modelling/items/idToNames.ts';
import { createNameChecker } from '../../../modelling/names/uniqueNames.ts';
import { toYaml } from '../../jsonSchema/texts.ts';
import { collectContainerData } from '../plugins/payloads.ts';
import type { ScriptJob, ScriptWriter } from '../../writing/writer.ts';
import { isPlainName } from './dbtProvider.ts';

/**
 * Writes the properties of models in a dbt project. The target's plugin has the constraints, and the types of dialects
 * that the application doesn't write.
 */
export const dbtWriter: ScriptWriter = {
  entity: (job, entity) => writeModels(job, [entity], []),
  view: (job, view) => writeModels(job, [], [view]),
  container: (job, { entities, views }) => writeModels(job, entities, views),
};

const writeModels = async (job: ScriptJob, entities: readonly Entity[], views: readonly View[]): Promise<string> => {
  const items = [...entities, ...views];
  // The warning comes once for each such name, as it is in the database and before any schema is
  // put in front.
  for (const entityName of items.map(getNameInDatabase).filter((name) => !isPlainName(name))) {
    job.warn?.(getTargetText(job.target, 'MODAL_WINDOW___EXPORT_TO_DBT_WARNING_MESSAGE', { entityName }));
  }
  const longerNames = listLongerNames(job.model);
  // The warning needs an affected item in this script, but lists names from the whole model, since
  // the namesake may be in another file.
  if (items.some(({ id }) => longerNames.has(id))) {
    job.warn?.(getText('SCRIPTS___NAMES_FOR_DBT', { names: shortenList([...longerNames.values()]).join(', ') }));
  }
  const ids = new Set(items.map(({ id }) => id));
  // Only the child side counts, so a script with just the parent of a relationship gives no
  // warning.
  if (job.model.relationships?.some(({ childCollection }) => ids.has(childCollection ?? ''))) {
    job.warn?.(getText('SCRIPTS___NO_RELATIONSHIPS_FOR_DBT'));
  }

  // `describeModel` prefers `code` to the other names, so the longer name goes there. It is set on
  // a copy, and the model keeps its own.
  const nameForDbt = <Item extends Entity | View>(item: Item): Item => {
    const code = longerNames.get(item.id);
    return code === undefined ? item : { ...item, code };
  };
  const chosen = { entities: entities.map(nameForDbt), views: views.map(nameForDbt) };
  const { jsonSchema } = await collectContainerData(job, chosen);
  // A dialect chosen in the format comes before the one of the target.
  const dialect = readDialect(job.format?.ddlType) ?? getWrittenDialect(job.target);
  return toYaml(await job.callPlugin('describeDbtModels', { schemas: Object.values(jsonSchema), dialect }));
};

/**
 * In a project of dbt, no two models may have the same name, whatever their schemas. Such tables and views have the name
 * of their schema in front, also in files without the others.
 */
const listLongerNames = memoize(({ buckets, collections = [], views = [] }: Model): ReadonlyMap<Id, string> => {
  const containers = indexById(buckets);
  const items = [...collections, ...views].map((item) => ({ item, name: getNameInDatabase(item) }));
  const byName = [...Map.groupBy(items, ({ name }) => name.toLowerCase()).values()];
  // Names that occur once stay as they are. They are passed to the checker as siblings because a
  // longer name such as `sales_customer` may already belong to another table.
  const siblings = byName.filter((namesakes) => namesakes.length === 1).flat();
  const makeUnique = createNameChecker({ fieldKeyword: 'name', siblings });

  return new Map(
    byName
      .filter((namesakes) => namesakes.length > 1)
      .flat()
      .map(({ item, name }) => {
        // An item without a known container has no prefix to add, so its bare name goes to
        // `makeUnique`.
        const container = containers.get(item.bucketId ?? '');
        return [item.id, makeUnique(container ? `${getNameInDatabase(container)}_${name}` : name)];
      }),
  );
});
