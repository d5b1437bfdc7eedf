import { boundedMatch } from '../../common/boundedMatch.ts';
import { isSecretName } from '../../common/log/hidePassword.ts';
import { pickBy } from '../../common/records.ts';
import { isRecord, listRows, omit } from '../../model/objects.ts';
import { checkDependency } from '../descriptors/checkDependency.ts';
import type { ConnectionInfo, ConnectionInput, ConnectionTemplate, HostAndPort, InputOption } from './connection.ts';
import { portNumber } from './forms/inputs.ts';

/** All inputs of a form in their order, those of groups too. */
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

/** Those that this machine has, each with its label. Plugins may write a bare text for one. */
export const listOptions = ({ options = [] }: ConnectionInput, machine: object | undefined): readonly InputOption[] =>
  options
    .map((option): InputOption => (isRecord(option) ? option : { value: String(option) }))
    .filter(({ dependency }) => !dependency || !checkDependency({ condition: dependency, item: machine }))
    .map((option) => ({ ...option, label: option.label ?? option.name ?? String(option.value) }));

/**
 * As it is stored. What is pasted often brings a blank along, though a password may well end in one. And a box that
 * was ticked before it went out of sight must not count. What was left empty has its default.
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

/** Where several inputs edit one key, it starts with the value of the one that is shown. */
export const withDefaults = (template: ConnectionTemplate, connection: ConnectionInfo): ConnectionInfo =>
  listInputs(template).reduce((known, input) => {
    const { inputKeyword, defaultValue } = input;
    const isWanted = inputKeyword && defaultValue !== undefined && known[inputKeyword] === undefined;
    return isWanted && shouldShowInput(input, known) ? { ...known, [inputKeyword]: defaultValue } : known;
  }, connection);

export interface InputFault {
  readonly input: ConnectionInput;
  /** The place of its tab. */
  readonly tab: number;
  /** Few rules have one. */
  readonly message?: string | undefined;
}

/** What is hidden or disabled is not judged. */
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

/** The texts of a connection that nobody may read anywhere else. The path of a key file is none of them. */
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

/** Where the form has them in sight: "db.example: 27017". */
export const listAddresses = (template: ConnectionTemplate, connection: ConnectionInfo): readonly HostAndPort[] => {
  const has = (key: string) =>
    listInputs(template).some((input) => input.inputKeyword === key && shouldShowInput(input, connection));
  const single = has('host') ? [{ host: connection.host, port: has('port') ? connection.port : '' }] : [];
  return listHosts(has('hosts') ? connection.hosts : single).map(({ host, port }) => ({
    host: withoutLogin(host),
    port,
  }));
};

/** A pasted address may hold one. */
export const withoutLogin = (address: string): string => address.replace(/(^|\/\/)(?!\w+:\/\/).*@/, '$1');

/** An imported file may hold anything there. */
export const listHosts = (value: unknown): readonly HostAndPort[] =>
  listRows(value).map(({ host = '', port = '' }) => ({ host: String(host), port: String(port) }));
