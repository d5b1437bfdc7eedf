/*
 * Opens a database service with fixed defaults for its context, which the caller can override in
 * part. What the service reports gathers in `messages`, and its log is dropped. `readAll` joins
 * the two steps of reading: it lists the entities, turns the list into containers and reads those
 * into a model.
 */
import type { ConnectionInfo } from '../../config/connections/connection.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { DatabaseService, Selection, ServiceContext } from '../../formats/databases/service.ts';
import type { Model } from '../../model/model.ts';

interface Opening extends Partial<Pick<ServiceContext, 'findProxy'>> {
  readonly target: TargetConfigs;
  readonly connection: ConnectionInfo;
  /**
   * These replace the defaults one by one at the top level, so a given `pagination` must be
   * complete.
   */
  readonly settings?: Partial<ServiceContext['settings']>;
}

/** Opens a service in this process, without a session. `await using` closes it. */
export const openService = async (service: DatabaseService, { target, settings, ...given }: Opening) => {
  const messages: string[] = [];
  const open = await service({
    findProxy: async () => undefined,
    signIn: { listen: refuse, open: refuse, authorize: refuse },
    ...given,
    target,
    settings: {
      recordSamplingSettings: { active: 'absolute', absolute: { value: 1000 } },
      pagination: { enabled: false, value: 1000 },
      queryRequestTimeout: 20_000,
      applyToInstanceQueryRequestTimeout: 20_000,
      includeSystemCollection: false,
      includeEmptyCollection: false,
      ...settings,
    },
    log: () => {},
    report: ({ message }) => void messages.push(message),
  });

  /** Reads everything that the server lists, and returns it as a model. */
  const readAll = async (choices: Partial<Selection> = {}) => {
    // Listing and reading get the same flags, so they agree on what to include.
    const flags = { includeSystemCollection: false, includeEmptyCollection: false, ...choices };
    const listed = await open.listEntities(flags);
    const containers = listed.map(({ dbName, dbCollections = [], views = [] }) => ({
      name: dbName,
      entities: dbCollections,
      views,
    }));
    const empty: Model = {
      id: 'model',
      appTarget: target.target.link,
      modelName: 'New model',
      definitions: { id: 'definitions', properties: [] },
    };
    const request = { target, model: empty, earlier: [], options: {}, report: () => {}, ask: async () => false };
    const { parts, warnings } = await open.read({ containers, ...flags }, request);
    // `empty` comes last, so its id, name, target and definitions win over fields of the same name
    // in `parts`.
    return { model: { ...parts, ...empty } as Model, warnings };
  };
  return { ...open, messages, readAll, [Symbol.asyncDispose]: open.close };
};

/**
 * Rejects instead of throwing, so a caller sees the failure as that of an awaited call.
 */
const refuse = () => Promise.reject(new Error('Only a session has a browser'));
