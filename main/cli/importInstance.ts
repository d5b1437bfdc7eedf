/*
 * Reads the structure of a database server into a model. Within one session, the database and the
 * document kinds are settled first, since the listing of containers and objects depends on them;
 * the resulting selection then feeds the import that other commands share. The scenario of the
 * target and connection decides which of these steps are asked at all. Errors from the session are
 * rephrased in one place, and the model is saved only after the reading has succeeded.
 */
import type { Peer } from '../../common/messages/peer.ts';
import type { ConnectionInfo } from '../../config/connections/connection.ts';
import { canReadInstance, getReScenario } from '../../config/connections/reverseEngineering.ts';
import type { Choices, ChosenContainer, ListedSelection, ListingRequest } from '../../formats/databases/service.ts';
import { ownValue } from '../../model/objects.ts';
import { describeSessionFailure } from '../../ui/connections/describeFailure.ts';
import { closeSession, openSession, type Steps } from '../../ui/connections/session.ts';
import type { ImportReport } from '../../ui/importing/runImport.ts';
import { isCriteria } from '../../ui/instances/criteria.ts';
import { createInstanceSource } from '../../ui/instances/instanceSource.ts';
import { hasNextPage, listAtFirst, listContainer, listNextPage } from '../../ui/instances/listEntities.ts';
import { suggestKinds } from '../../ui/instances/questions.ts';
import { reverseEngineeringOptions } from '../../ui/store/reverseEngineeringOptions.ts';
import type { Thunk } from '../../ui/store/store.ts';
import { getTarget } from '../../ui/store/targets.ts';
import { validateTarget, validateTargetVersion } from './checks.ts';
import { getConnectionOfCommand } from './connectionOfCommand.ts';
import type { CommandRun } from './defineCommand.ts';
import { errors } from './errors.ts';
import { changeVersion, getCommonRequest, importOrFail, printImport } from './importIntoModel.ts';
import type { instanceOptions } from './instanceOptions.ts';
import { parseServerSelection, parseDocumentKinds } from './notations.ts';

type Run = CommandRun<typeof instanceOptions>;
type Options = Run['options'];

/** Checks the arguments, reads the server and saves. After any failure the model's file is as it was. */
export const importInstance = async ({ options, output, openWindow }: Run): Promise<void> => {
  const window = await openWindow(options.target);
  const target = validateTarget(window.getState().targets, options.target);
  if (!canReadInstance(target)) throw new Error(`${errors.NO_INSTANCE}${target.target.name}`);
  const targetVersion = validateTargetVersion(target, options.targetVersion);
  // Finds the first of the two options that doesn't suit the target, so the message names one
  // option even if both are wrong.
  const wrong = (['query', 'sort'] as const).find((name) => !isCriteria(target, options[name]));
  if (wrong) throw new Error(`${errors.NO_JSON_OBJECT}${wrong}`);
  // The default of 1 lets options pass that were not typed, while a typed 0 or negative number is
  // refused.
  if ([options.samplingValue, options.timeout].some((value = 1) => value <= 0)) throw new Error(errors.NOT_POSITIVE);
  const connection = await getConnectionOfCommand(window, target, options);

  await window.openOrCreateModel({ path: options.model, target, targetVersion });
  const report = await window.perform(readServer(connection, options));
  // Runs after the import, so the conversion also covers what was just read. An error in the
  // reading ends the command before this and before saving.
  if (targetVersion) await window.perform(changeVersion(targetVersion));
  const isSaved = await window.saveModel();
  printImport(output, report, isSaved);
};

/**
 * Performs the whole reading in one session: connect, validate, narrow down, select, import, and
 * close in every case.
 */
const readServer = (connection: ConnectionInfo, options: Options): Thunk<Promise<ImportReport>> =>
  async function readServerAction(dispatch, getState, { host: { main, unattended } }) {
    const target = getTarget(getState());
    const usual = reverseEngineeringOptions.get(getState());
    const { samplingValue: value, samplingMode: active = 'absolute', timeout, fieldOrder, detectPattern } = options;
    // A typed false must win over the usual setting, which "??" allows and "||" would not.
    const inclusions = {
      includeSystemCollection: options.includeSystem ?? usual.includeSystemCollection,
      includeEmptyCollection: options.includeEmpty ?? usual.includeEmptyCollection,
    };
    // A typed number is used even above the usual maximum.
    const maxValue = Math.max(usual.recordSampling.maxValue, active === 'absolute' ? (value ?? 0) : 0);
    // The typed value is stored under its mode. If the usual maximum were 1000, a typed absolute
    // 5000 would raise it to 5000, and a relative value would leave it alone. Without a value the
    // usual settings stay as they are.
    const recordSamplingSettings = { ...usual.recordSampling, ...(value && { active, [active]: { value }, maxValue }) };

    // Tells describeSessionFailure in which phase an error arose. It stays true through listing
    // and selecting, and changes just before the import.
    let isConnecting = true;
    try {
      const steps = await dispatch(
        openSession({ connection, timeout, settings: { ...inclusions, recordSamplingSettings } }),
      );
      // A failed validation doesn't stop the reading. Its error message is treated like a remark
      // in the answer, and both end up as warnings.
      const remark = await main.request('databases:validate').catch((error: Error) => error.message);
      if (remark) unattended?.warn(remark);
      // In the scenario "directSubmit" nothing is listed: narrowDown gets no steps, and the
      // selection has no containers.
      const isListed = getReScenario(target, connection) !== 'directSubmit';
      const warn = (message: string): void => unattended?.warn(message);
      const listing = { ...(await narrowDown({ main, steps: isListed ? steps : [], options, warn })), ...inclusions };
      const selection: ListedSelection = {
        ...listing,
        ...(isListed ? await selectObjects(main, { steps, listing, options }) : { containers: [] }),
        inferRelationships: options.inferRelationships,
        queryCriteria: options.query ?? '{}',
        sortCriteria: options.sort ?? '{}',
      };
      isConnecting = false;
      return await dispatch(
        importOrFail({
          ...getCommonRequest(options),
          distribution: options.distribution,
          files: [],
          source: createInstanceSource(target, connection, selection),
          options: {
            detectPattern,
            ...(fieldOrder && { fieldOrder: fieldOrder === 'alpha' ? 'alphabetical' : 'field' }),
          },
        }),
      );
    } catch (error) {
      // Every error of the session, including those made by refuse, gets its final wording here
      // and keeps the original as its cause.
      throw new Error(describeSessionFailure(target, { error, connection, isConnecting }).message, { cause: error });
    } finally {
      await dispatch(closeSession);
    }
  };

/**
 * Marks the error with a code that stays on it when it reaches describeSessionFailure.
 */
const refuse = (message: string): Error => Object.assign(new Error(message), { code: 'nothingToRead' });

interface Narrowing {
  readonly main: Peer;
  readonly steps: Steps;
  readonly options: Options;
  readonly warn: (message: string) => void;
}

/**
 * Settles what has to be known before objects can be listed: the database, and for each readable
 * container the field that separates its document kinds. Steps that the scenario lacks are not
 * requested.
 */
const narrowDown = async ({ main, steps, options, warn }: Narrowing): Promise<Choices> => {
  const { selectedDb } = options;
  let database: string | undefined;
  if (steps.includes('listDatabases')) {
    // Without --selectedDb each name equals itself, so the first database wins: of "archive" and
    // "shop" it is "archive". With the option, only an exact match counts.
    database = (await main.request('databases:listDatabases')).find((name) => name === (selectedDb ?? name));
    if (database === undefined) throw refuse(errors.NO_DATABASES);
  }
  const hasKinds = steps.includes('listDocumentKinds');
  const kinds = hasKinds ? await main.request('databases:listDocumentKinds', { database }) : [];
  const typed = parseDocumentKinds(options.documentKinds);
  // Kinds typed for containers that the server didn't list are only warned about. If the scenario
  // has no such step, the list is empty and every typed name is reported.
  const unused = Object.keys(typed).filter((name) => !kinds.some(({ bucketName }) => bucketName === name));
  if (unused.length > 0) warn(`${errors.NO_KINDS}${unused.join(', ')}`);
  if (!hasKinds) return { database };

  // A container with a status counts as not readable. It is a failure if all are like that,
  // whereas an empty list passes here.
  const readable = kinds.filter(({ status }) => !status);
  if (kinds.length > 0 && readable.length === 0) throw refuse(errors.NO_BUCKETS);
  const unseparated = Object.fromEntries(readable.map(({ bucketName }) => [bucketName, { documentKindName: '' }]));
  const preselected = suggestKinds(readable.filter(({ preSelectedDocumentKind }) => preSelectedDocumentKind));
  // Later entries win: first no separation, then the kind that the server preselected, then the
  // typed one. With "type" preselected for "shop", typing "shop:kind" gives "kind".
  return { database, documentKinds: { ...unseparated, ...preselected, ...typed } };
};

interface Wanted {
  readonly steps: Steps;
  readonly listing: ListingRequest;
  readonly options: Options;
}

/**
 * Finds the named objects. A name that the server doesn't have is a failure: otherwise the incomplete model would look
 * like a success.
 */
const selectObjects = async (
  main: Peer,
  { steps, listing, options: { selectedObjects, selectedDb, includeViews = true } }: Wanted,
): Promise<Pick<ListedSelection, 'containers' | 'listed'>> => {
  let listed = await listAtFirst(main, steps, listing);
  // Names are compared with the complete list, so every page has to be fetched first; otherwise an
  // object on a later page would seem to be missing.
  while (hasNextPage(listed)) listed = await listNextPage(main, listing, listed);
  // Taken before the list is narrowed, so the result also tells of containers that are on the
  // server but aren't read.
  const onServer = new Map(listed.map((each) => [each.dbName, each]));
  // Without a chosen database, the containers are databases.
  if (selectedDb && !listing.database) {
    listed = listed.filter(({ dbName }) => dbName === selectedDb);
    if (listed.length === 0) throw refuse(errors.NO_DATABASES);
  }
  const readable = new Map(listed.filter(({ status }) => !status).map((each) => [each.dbName, each]));
  if (readable.size === 0) throw refuse(errors.NO_BUCKETS);

  const typed = parseServerSelection(selectedObjects || undefined, { withViews: true });
  // Some servers have no containers. A list such as "[orders, items]" then names objects.
  const isFlat = readable.size === 1 && readable.has('');
  // The entry {orders: 'all', items: 'all'} becomes {'': ['orders', 'items']}, which the loop
  // below treats like any other container.
  const wanted = typed && isFlat ? { '': Object.entries(typed).flatMap(nameEntities) } : typed;
  const chosen: ChosenContainer[] = [];
  // Without typed names all readable containers are taken. A typed one that is listed but not
  // readable is refused like an unknown one.
  for (const name of wanted ? Object.keys(wanted) : readable.keys()) {
    const found = readable.get(name);
    if (!found) throw refuse(`${errors.NOT_ON_SERVER}${name}`);

    // Children are fetched only for containers that are wanted, and the fuller entry then replaces
    // the short one in onServer.
    const container = found.loadChildren ? await listContainer(main, listing, name) : found;
    onServer.set(name, container);
    const { dbName, dbCollections = [], views = [] } = container;
    const all = [...dbCollections, ...views.map(markView)];
    const ofContainer = wanted && ownValue(wanted, name);
    // Anything but a list, be it "all" or no selection, stands for all objects of the container.
    const names = new Set(Array.isArray(ofContainer) ? ofContainer : all);
    const there = new Set(all);
    const missing = [...names].find((each) => !there.has(each));
    // In a server without containers the name is empty and the prefix is left out: "gone" instead
    // of "shop.gone".
    if (missing) throw refuse(`${errors.NOT_ON_SERVER}${name && `${name}.`}${missing}`);
    // Filtering the server's lists keeps their order and ignores names typed twice. A named view
    // has passed the check above even if --includeViews=false then leaves it out.
    chosen.push({
      name: dbName,
      entities: dbCollections.filter((each) => names.has(each)),
      views: includeViews ? views.filter((each) => names.has(markView(each))) : [],
    });
  }
  return { containers: chosen, listed: [...onServer.values()] };
};

/**
 * Used for servers without containers, where the word in the container's place is itself an
 * object: ['orders', 'all'] gives ['orders'].
 */
const nameEntities = ([container, names]: readonly [string, 'all' | readonly string[]]): readonly string[] =>
  names === 'all' ? [container] : names;

/**
 * The mark keeps a view apart from a collection of the same name, in typed lists as well as in
 * comparisons.
 */
const markView = (name: string): string => `${name} (v)`;
