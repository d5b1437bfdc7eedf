/*
 * Turns the chosen objects of a model into code listings for a documentation, under the id of what
 * each listing stands beside. The options and the target decide which kinds of script are wanted.
 * For each kind, a script run calls back with a request, the request is split into subjects, and
 * each text that isn't blank goes to the shelf, while the map keeps what the shelf gives back. The
 * kinds run one after another and fill the same map, so the listings of one object stand in the
 * order of the kinds.
 */
import { toPlainError } from '../../common/messages/plainError.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { findText, getTargetText, type TextKey } from '../../config/texts/getText.ts';
import type { Chosen } from '../../formats/documentation/content/scope.ts';
import type { Listing } from '../../formats/documentation/request.ts';
import type { Shelf } from '../../formats/documentation/shelf.ts';
import { getFileInfo, getKind, getLevels, listTargetKinds } from '../../formats/scripts/kinds.ts';
import {
  joinParts,
  startWriting,
  writeSubject,
  type ScriptRequest,
  type ScriptSubject,
} from '../../formats/scripts/writeScript.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { getName } from '../../modelling/items/idToNames.ts';
import { noContainerNodeId } from '../frame/checkTree/modelNodes.ts';
import type { LongRun } from '../frame/longRun/longRun.ts';
import { runScripts } from '../scripts/scriptRun.ts';
import type { DocumentationOptions } from '../store/documentationOptions.ts';
import type { Thunk } from '../store/store.ts';
import { getTarget } from '../store/targets.ts';

export const logTitle = 'Documentation generation';

interface ListingRequest {
  readonly chosen: Chosen;
  readonly options: DocumentationOptions;
  readonly shelf: Shelf;
}

/** The schemas, samples and scripts of a document, as forward engineering writes them. By the ids of what they are of. */
export const writeListings = (
  { chosen, options, shelf }: ListingRequest,
  { signal, report }: LongRun,
): Thunk<Promise<ReadonlyMap<Id, readonly Listing[]>>> =>
  async function writeListingsAction(dispatch, getState, { host }) {
    const target = getTarget(getState());
    const kinds = listWantedKinds(target, options);
    const listings = new Map<Id, readonly Listing[]>();

    // Each run is awaited before the next starts, so `done` is the number of finished kinds.
    for (const [done, [kindKey, key]] of kinds.entries()) {
      const write = async (request: ScriptRequest) => {
        const writing = await startWriting(request);
        const subjects = listSubjects(request, chosen);
        const title = findText(target, key) ?? '';
        const language = getFileInfo(request).extension;
        for (const [index, { id, name, subject }] of subjects.entries()) {
          const message = getTargetText(target, 'DOCUMENTATION___PROGRESS_FE_DATA_GENERATION', { entityName: name });
          // With 5 kinds, 2 of them done, the subject at index 3 of 10 reports (2 + 0.3) / 5 =
          // 0.46. The division never meets a zero, since an empty list of subjects doesn't enter
          // the loop.
          report({ message, fraction: (done + index / subjects.length) / kinds.length });
          if (kindKey === 'JSON Document') {
            const data = `Generating JSON FE data for "${name}" [${id}]`;
            host.main.push('log:write', { kind: 'info', title: logTitle, data });
          }
          await writing.job.progress(name);
          const text = joinParts(await writeSubject(writing, subject));
          // Such a subject has counted for the progress but gets no listing, so an id can be
          // absent from the map.
          if (!text.trim()) continue;
          const blocks = await shelf.put([{ kind: 'listing', language, text }]);
          // Appends, because the same id comes back with every further kind: its JSON schema may
          // be there already when its JSON data arrives.
          listings.set(id, [...(listings.get(id) ?? []), { title, blocks }]);
        }
      };
      // One set for all lists of the scope, which works as long as each of them holds items with
      // an id.
      const ids = new Set(Object.values(chosen).flatMap((items: readonly { id: Id }[]) => items.map(({ id }) => id)));
      await dispatch(runScripts({ kindKey, ids }, { signal }, write)).catch((cause: unknown) => {
        // A cancel also ends up here. It has to leave with the signal's own reason, not as a
        // failed generation.
        signal.throwIfAborted();
        const failed = getTargetText(target, 'DOCUMENTATION___FE_DATA_GENERATION_ERROR');
        throw new Error(`${failed}: ${toPlainError(cause).message}`, { cause });
      });
    }
    return listings;
  };

const listWantedKinds = (
  target: TargetConfigs,
  options: DocumentationOptions,
): readonly (readonly [string, TextKey])[] => {
  // A JSON model's only script is a request to a registry, which says nothing that its schema doesn't.
  const script = listTargetKinds(target).find((key) => key !== 'confluentSchemaRegistry');
  // The order of the rows is the order of an object's listings.
  const kinds: readonly (readonly [boolean, string | undefined, TextKey])[] = [
    [options.includeJsonSchema, 'JSON Schema', 'DOCUMENTATION___JSON_SCHEMA'],
    [options.includeJsonData, 'JSON Document', 'DOCUMENTATION___JSON_DATA'],
    [options.includeYaml, 'YAML Schema', 'CENTRAL_PANE___YAML_SCHEMA'],
    [options.includeYaml, 'YAML Data', 'CENTRAL_PANE___YAML_DATA'],
    [options.includeTargetScript, script, 'MODAL_WINDOW___INCLUDE_TARGET_SCRIPT'],
  ];
  // A row also falls out when the target has no script of its own, as `script` is undefined then.
  // With only `includeYaml` set, two kinds remain: the schema and the data.
  return kinds.flatMap(([isWanted, kindKey, key]) => (isWanted && kindKey ? [[kindKey, key] as const] : []));
};

/**
 * The id is the key in the map of listings; the subject is what the script is written of. They
 * differ for objects without a container, whose subject has no id.
 */
interface NamedSubject {
  readonly id: Id;
  readonly name: string;
  readonly subject: ScriptSubject;
}

/** On the narrowest level that the kind has, so that each script stands beside what it is of. */
const listSubjects = (
  request: ScriptRequest,
  { entities, views, relationships, edges }: Chosen,
): readonly NamedSubject[] => {
  const { model } = request;
  const kind = getKind(request);
  // Relies on the levels being listed from wide to narrow. Without any level the result is an
  // empty list.
  const level = getLevels(kind).at(-1);
  if (level === 'model') return [{ id: model.id, name: model.modelName, subject: { level } }];
  if (level === 'container') {
    // An empty id becomes undefined, so that all objects without a container share one subject:
    // 'a', '', undefined and 'a' give 'a' and undefined.
    const ids = [...new Set([...entities, ...views].map(({ bucketId }) => bucketId || undefined))];
    const nameOf = (id = '') => indexById(model.buckets).get(id)?.name ?? model.modelName;
    return ids.map((id) => ({ id: id ?? noContainerNodeId, name: nameOf(id), subject: { level, id } }));
  }
  // Relationships and edges count only if the model has a graph connection with their id.
  const withData = [...relationships, ...edges].filter(({ id }) => indexById(model.graphConnections).has(id));
  // Views are left out only where the kind says false; a kind that says nothing keeps them.
  const items = level ? [...entities, ...(kind.views === false ? [] : views), ...withData] : [];
  return items.map((item) => ({ id: item.id, name: getName(item), subject: { level: 'entity', id: item.id } }));
};
