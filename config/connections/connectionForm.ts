import { boundedMatch } from '../../common/boundedMatch.ts';
import { isSecretName } from '../../common/log/hidePassword.ts';
import { pickBy } from '../../common/records.ts';
import { isRecord, listRows, omit } from '../../model/objects.ts';
import { checkDependency } from '../descriptors/checkDependency.ts';
import type { ConnectionInfo, ConnectionInput, ConnectionTemplate, HostAndPort, InputOption } from './connection.ts';
import { portNumber } from './forms/inputs.ts';

/** All inputs of a form in their order, including those of groups. */
export const listInputs = (template: ConnectionTemplate): readonly ConnectionInput[] =>
  template.flatMap(({ structure }) => flatten(structure));

const flatten = (inputs: readonly ConnectionInput[]): readonly ConnectionInput[] =>
  inputs.flatMap((input) =>
    isGroup(input) ? flatten(input.inputs ?? []).map((inner) => within(input, inner)) : [input],
  );

export const isGroup = ({ inputType, inputKeyword }: ConnectionInput): boolean =>
  inputType === 'group' || inputKeyword === 'group';

const within = ({ dependency }: ConnectionInput, inner: ConnectionInput): ConnectionInput =>
  dependency ? { ...inner, dependency: { type: 'and', values: [dependency, inner.dependency ?? dependency] } } : inner;

export const shouldShowInput = ({ dependency }: ConnectionInput, connection: ConnectionInfo): boolean =>
  !dependency || checkDependency({ condition: dependency, item: connection });

export const shouldDisableInput = ({ disabled = false }: ConnectionInput, connection: ConnectionInfo): boolean =>
  typeof disabled === 'boolean'
    ? disabled
    : Object.keys(disabled).length > 0 && checkDependency({ condition: disabled, item: connection });

export const isFileInput = ({ inputType }: ConnectionInput): boolean =>
  inputType === 'file' || inputType === 'certificateFile';

const certificateExtensions = ['pem', 'crt', 'cer', 'key', 'der', 'p12', 'pfx'];

export const getExtensions = ({ inputType, extensions = [] }: ConnectionInput): readonly string[] | undefined => {
  const all = inputType === 'certificateFile' ? [...new Set([...certificateExtensions, ...extensions])] : extensions;
  return all.length === 0 || all.includes('*') ? undefined : all;
};

/** The options that exist on this computer, each with its label. Plugins may write plain texts. */
export const listOptions = ({ options = [] }: ConnectionInput, machine: object | undefined): readonly InputOption[] =>
  options
    .map((option): InputOption => (isRecord(option) ? option : { value: String(option) }))
    .filter(({ dependency }) => !dependency || !checkDependency({ condition: dependency, item: machine }))
    .map((option) => ({ ...option, label: option.label ?? option.name ?? String(option.value) }));

/**
 * The connection as it is stored: without blanks around pasted values, except for passwords, without values of hidden
 * check boxes, and with defaults for empty inputs.
 */
export const finishConnection = (template: ConnectionTemplate, connection: ConnectionInfo): ConnectionInfo => {
  const inputs = listInputs(template);
  const shown = new Set(
    inputs.filter((input) => shouldShowInput(input, connection)).map((input) => input.inputKeyword),
  );

  const trimmed = inputs.reduce((known, { inputType, inputKeyword = '' }) => {
    const value = known[inputKeyword];
    if (inputType === 'checkbox' && !shown.has(inputKeyword)) return omit(known, [inputKeyword]);
    const isText = (inputType === 'text' || inputType === 'numeric') && typeof value === 'string';
    return isText ? { ...known, [inputKeyword]: value.trim() } : known;
  }, connection);
  return {
    ...trimmed,
    ...withDefaults(
      template,
      pickBy(trimmed, (value) => value !== ''),
    ),
  };
};

/** If several inputs have the same key, the value comes from the one that is shown. */
export const withDefaults = (template: ConnectionTemplate, connection: ConnectionInfo): ConnectionInfo =>
  listInputs(template).reduce((known, input) => {
    const { inputKeyword, defaultValue } = input;
    const isWanted = inputKeyword && defaultValue !== undefined && known[inputKeyword] === undefined;
    return isWanted && shouldShowInput(input, known) ? { ...known, [inputKeyword]: defaultValue } : known;
  }, connection);

export interface InputFault {
  readonly input: ConnectionInput;
  /** The index of its tab. */
  readonly tab: number;
  /** Only a few rules have one. */
  readonly message?: string | undefined;
}

/** Checks the inputs of a connection, except for hidden and disabled ones. */
export const validateConnectionSettings = (
  template: ConnectionTemplate,
  connection: ConnectionInfo,
): readonly InputFault[] =>
  template.flatMap(({ structure }, tab) =>
    flatten(structure).flatMap((input): InputFault[] => {
      const { inputKeyword, inputType, validation = [] } = input;
      if (!inputKeyword || !shouldShowInput(input, connection) || shouldDisableInput(input, connection)) return [];

      const value = connection[inputKeyword] ?? '';
      if (inputType === 'hosts') return areHosts(value) ? [] : [{ input, tab }];
      const broken = [validation].flat().find(({ regex }) => regex && boundedMatch(regex, String(value)) === false);
      return broken ? [{ input, tab, message: broken.message }] : [];
    }),
  );

const areHosts = (value: unknown): boolean => {
  const hosts = listHosts(value);
  return (
    hosts.length > 0 &&
    hosts.every(({ host, port }) => host.trim() && boundedMatch(portNumber.regex ?? '', String(port)))
  );
};

export const getFilePathsOfConnection = (template: ConnectionTemplate, connection: ConnectionInfo): readonly string[] =>
  listInputs(template)
    .filter((input) => isFileInput(input) && shouldShowInput(input, connection))
    .map(({ inputKeyword = '' }) => connection[inputKeyword])
    .filter((path): path is string => typeof path === 'string' && path !== '');

export const listSecretKeys = (template: ConnectionTemplate): readonly string[] =>
  listInputs(template)
    .flatMap((input) => [input, ...(input.inputs ?? [])])
    .flatMap(({ inputType, inputKeyword }) => (inputType === 'password' && inputKeyword ? [inputKeyword] : []));

/** The secrets of a connection, which mustn't appear anywhere else. The path of a key file isn't one. */
export const listSecrets = (
  template: ConnectionTemplate,
  connection: ConnectionInfo,
  hiddenKeys: readonly string[],
): readonly string[] => {
  const paths = new Set(getFilePathsOfConnection(template, connection));
  const collect = (value: unknown, isSecret: boolean): readonly string[] => {
    if (typeof value === 'string') return isSecret && !paths.has(value) ? [value] : [];
    if (!isRecord(value) && !Array.isArray(value)) return [];
    return Object.entries(value).flatMap(([key, inner]) =>
      collect(inner, isSecret || hiddenKeys.includes(key) || isSecretName(key)),
    );
  };
  const inAddresses = listHosts([connection, ...listHosts(connection.hosts)]).flatMap(
    ({ host }) => /^(?:[\w+]+:\/\/)?[^:/]*:(?!\/\/)(.+)@/.exec(host)?.[1] ?? [],
  );
  return [...collect(connection, false), ...inAddresses];
};

/** The addresses in a form that aren't hidden: "db.example: 27017". */
export const listAddresses = (template: ConnectionTemplate, connection: ConnectionInfo): readonly HostAndPort[] => {
  const has = (key: string) =>
    listInputs(template).some((input) => input.inputKeyword === key && shouldShowInput(input, connection));
  const single = has('host') ? [{ host: connection.host, port: has('port') ? connection.port : '' }] : [];
  return listHosts(has('hosts') ? connection.hosts : single).map(({ host, port }) => ({
    host: withoutLogin(host),
    port,
  }));
};

/** A pasted address may contain a login. */
export const withoutLogin = (address: string): string => address.replace(/(^|\/\/)(?!\w+:\/\/).*@/, '$1');

/** An imported file may have any value here. */
export const listHosts = (value: unknown): readonly HostAndPort[] =>
  listRows(value).map(({ host = '', port = '' }) => ({ host: String(host), port: String(port) }));
