/*
 * Turns a request for scripts into the list of scripts to apply, each with the containers, index
 * names and plugin data that go with it. `startWriting` prepares one state that all subjects
 * share: they are listed from it, written with it, and its chosen containers are narrowed to each
 * of them. The subjects are written one after another, so the result keeps their order.
 */
import { memoize } from '../../common/memoize.ts';
import type { ScriptLevel } from '../../config/registry/scriptKind.ts';
import type { Entity } from '../../model/entity.ts';
import type { Model } from '../../model/model.ts';
import { textOf } from '../../model/objects.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import type { ApplyRequest } from '../databases/service.ts';
import { includesSamples } from '../writing/activeSamples.ts';
import { isItemActivated } from '../writing/deactivated.ts';
import type { ChosenContainer } from '../writing/writer.ts';
import { removeScriptHeader } from './generationOptions.ts';
import { collectApplyData } from './plugins/payloads.ts';
import {
  getChosenContainers,
  joinParts,
  type ScriptRequest,
  type ScriptSubject,
  startWriting,
  warnOfNames,
  type Writing,
  writeSubject,
} from './writeScript.ts';

/** One script, or one for each of the chosen objects of a level. */
export type Applied = ScriptSubject | ScriptLevel;

/** The scripts, with the parts of the model that their services need. Empty ones are left out. */
export const writeApplyRequests = async (
  request: ScriptRequest,
  applied: Applied,
): Promise<readonly ApplyRequest[]> => {
  const writing = await startWriting(request);
  warnOfNames(writing);
  const { job } = writing;
  const isOfPlugin = Boolean(request.target.target.pluginPath);
  // The default doesn't count as an answer, so the person is still asked.
  const mayDropIndexes = request.options?.additionalOptions?.['applyDropStatements'];
  const requests: ApplyRequest[] = [];

  for (const subject of typeof applied === 'string' ? listSubjects(writing, applied) : [applied]) {
    const parts = await writeSubject(writing, subject);
    // A plugin gets its samples as documents, not as the statements that it shows for them.
    const script = removeScriptHeader(joinParts(isOfPlugin && includesSamples(job) ? parts.slice(0, 1) : parts));
    // This comes after the header is removed, so a script with nothing but a header makes no
    // request.
    if (!script.trim()) continue;

    const chosen = narrow(getChosenContainers(writing), subject);
    // `containers` lacks deactivated containers and groups without one, while `forPlugin` is
    // collected from all of `chosen`. Without a boolean answer, the key `mayDropIndexes` is
    // absent.
    requests.push({
      script,
      kindKey: request.kindKey,
      format: job.format?.keyword,
      containers: chosen.flatMap(({ container }) => (container && isItemActivated(container) ? container : [])),
      indexNames: listIndexNames(job.model),
      ...(typeof mayDropIndexes === 'boolean' && { mayDropIndexes }),
      ...(isOfPlugin && { forPlugin: await collectApplyData(job, chosen) }),
    });
  }
  return requests;
};

const listSubjects = (writing: Writing, level: ScriptLevel): readonly ScriptSubject[] => {
  if (level === 'model') return [{ level }];

  // A group without a container gets the id `undefined`, by which `narrow` finds it again.
  const chosen = getChosenContainers(writing);
  return level === 'container'
    ? chosen.map(({ container }) => ({ level, id: container?.id }))
    : chosen.flatMap(({ entities, views }) => [...entities, ...views].map(({ id }) => ({ level, id })));
};

/**
 * For an entity `b`, groups with the entities `[a, b]` and `[c]` become one group with `[b]`.
 * Groups are copied before their lists are replaced, because the next subject starts from the same
 * chosen ones.
 */
const narrow = (chosen: readonly ChosenContainer[], subject: ScriptSubject): readonly ChosenContainer[] => {
  if (subject.level === 'model') return chosen;
  if (subject.level === 'container') return chosen.filter(({ container }) => container?.id === subject.id);

  const isMeant = ({ id }: Pick<Entity, 'id'>) => id === subject.id;
  return chosen
    .map((each) => ({ ...each, entities: each.entities.filter(isMeant), views: each.views.filter(isMeant) }))
    .filter(({ entities, views }) => entities.length + views.length > 0);
};

/**
 * An entity `orders` with the index `byDate` and a view `recent` on it gives `{ orders: ['byDate',
 * 'recent'] }`. Indexes whose name is no text are left out. It is memoized because the loop asks
 * for the same model again with each script.
 */
const listIndexNames = memoize((model: Model) => {
  const views = Map.groupBy(model.views ?? [], ({ viewOn }) => viewOn);
  const listNames = ({ id, indexes = [] }: Entity) => [
    ...indexes.flatMap(({ name }) => textOf(name) ?? []),
    ...(views.get(id) ?? []).map(getNameInDatabase),
  ];

  return Object.fromEntries((model.collections ?? []).map((entity) => [getNameInDatabase(entity), listNames(entity)]));
});
