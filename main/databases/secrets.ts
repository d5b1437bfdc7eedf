import { createTextHider } from '../../common/log/hideTexts.ts';
import type { AnswerOf } from '../../common/messages/channels.ts';
import { isEqual, pickBy } from '../../common/records.ts';
import { listSecretKeys, listSecrets } from '../../config/connections/connectionForm.ts';
import { getConnectionTemplate, getDatabaseConfig } from '../../config/connections/reverseEngineering.ts';
import type { SessionChannels, SessionRequest } from '../../formats/databases/channels.ts';
import type { ModelParts } from '../../formats/reading/reader.ts';
import { isNameKey } from '../../model/propertyRoles.ts';

type Step = keyof SessionChannels;

export type Secrets = ReturnType<typeof collectSecrets>;

/** Collects the secrets of one session, and masks them in answers of its server or plugin. */
export const collectSecrets = ({ connection, target }: Pick<SessionRequest, 'connection' | 'target'>) => {
  const template = getConnectionTemplate(target, connection);
  const { hiddenKeys: ofPlugin = [] } = getDatabaseConfig(target);
  const hiddenKeys = [...listSecretKeys(template), ...ofPlugin, 'sharedAccessSignature'];
  const secrets = [...listSecrets(template, connection, hiddenKeys)];
  let hideKnown = createTextHider(secrets);
  const hide = <Value>(value: Value): Value => hideKnown(value);

  // Names aren't masked, since a database may be named like its poor password.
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

/** Texts such as "postgres" and "Shop_2" also occur in a model by chance. Masking them would damage its statements. */
const looksLikeWord = (secret: string): boolean =>
  secret.length < 8 || (secret.length < 24 && /^(?:[A-Z]?[a-z\d_-]+|[A-Z\d_-]+)$/.test(secret));

/** The options of a table that fetches data from another server may contain the same password. */
const hideInModel = (parts: ModelParts, secrets: readonly string[]): ModelParts => {
  const telling = secrets.filter((secret) => !looksLikeWord(secret));
  const hide = createTextHider(telling);
  const text = telling.length > 0 ? JSON.stringify(parts) : '';
  if (hide(text) === text) return parts;

  return JSON.parse(text, (key, value) => (typeof value === 'string' && !isNameKey(key) ? hide(value) : value));
};
