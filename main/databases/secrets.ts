import { createTextHider } from '../../common/log/hideTexts.ts';
import type { AnswerOf } from '../../common/messages/channels.ts';
import { isEqual, pickBy } from '../../common/records.ts';
import { listSecretKeys, listSecrets } from '../../config/connections/connectionForm.ts';
import { getConnectionTemplate, getDatabaseConfig } from '../../config/connections/reverseEngineering.ts';
import type { SessionChannels, SessionRequest } from '../../formats/databases/channels.ts';
import type { ModelParts } from '../../formats/reading/reader.ts';

type Step = keyof SessionChannels;

export type Secrets = ReturnType<typeof collectSecrets>;

/** Knows the secrets of one session by their values, and takes them out of what its server or its plugin says. */
export const collectSecrets = ({ connection, target }: Pick<SessionRequest, 'connection' | 'target'>) => {
  const template = getConnectionTemplate(target, connection);
  const { hiddenKeys: ofPlugin = [] } = getDatabaseConfig(target);
  const hiddenKeys = [...listSecretKeys(template), ...ofPlugin, 'sharedAccessSignature'];
  const secrets = [...listSecrets(template, connection, hiddenKeys)];
  let hideKnown = createTextHider(secrets);
  const hide = <Value>(value: Value): Value => hideKnown(value);

  // Names pass as they are: a database may well be called like its poor password.
  const cleaners: { readonly [Name in Step]?: (answer: AnswerOf<Name>) => AnswerOf<Name> } = {
    'databases:validate': hide,
    'databases:apply': hide,
    'databases:listEntities': (rows) =>
      rows.map((row) => (row.disabledTooltip ? { ...row, disabledTooltip: hide(row.disabledTooltip) } : row)),
    'databases:download': (files) =>
      files.map((file) => ('error' in file ? { ...file, error: hide(file.error) } : file)),
    'databases:read': ({ parts, warnings, ...more }) => ({
      ...more,
      parts: {
        ...hideInModel(parts, secrets),
        modelProperties: pickBy(parts.modelProperties, (value) => isEqual(hide(value), value)),
      },
      warnings: hide(warnings),
    }),
  };
  return {
    hiddenKeys,
    hide,
    cleanAnswer: <Name extends Step>(name: Name, answer: AnswerOf<Name>): AnswerOf<Name> =>
      cleaners[name]?.(answer) ?? answer,
    addSecrets: (more: readonly string[]): void => {
      secrets.push(...more);
      hideKnown = createTextHider(secrets);
    },
  };
};

const nameKeys = new Set(['name', 'code', 'collectionName']);

/** "postgres" and "Shop_2" stand in a model by chance, and to mask them would spoil its statements. */
const couldBeAWord = (secret: string): boolean =>
  secret.length < 8 || (secret.length < 24 && /^(?:[A-Z]?[a-z\d_-]+|[A-Z\d_-]+)$/.test(secret));

/** A table that fetches from elsewhere may have the same password among its options. */
const hideInModel = (parts: ModelParts, secrets: readonly string[]): ModelParts => {
  const telling = secrets.filter((secret) => !couldBeAWord(secret));
  const hide = createTextHider(telling);
  const text = telling.length > 0 ? JSON.stringify(parts) : '';
  if (hide(text) === text) return parts;

  return JSON.parse(text, (key, value) => (typeof value === 'string' && !nameKeys.has(key) ? hide(value) : value));
};
