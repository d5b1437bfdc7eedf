import { isList } from '../../../model/lists.ts';
import type { DescriptorsByType, ParentChildMap } from '../../descriptors/fieldLevelConfig.ts';

/** Which types (`from`) a field may change to others (`to`). */
export interface CompatibilityType {
  readonly from?: TypeNames | readonly TypeNames[];
  readonly to?: TypeNames | readonly TypeNames[];
  readonly [key: string]: unknown;
}

/** Names of types by keyword, "type" or "childType". */
export type TypeNames = Readonly<Record<string, string>>;

/** The type changes that the target supports. Without any rule, every change is allowed. */
export interface CompatibilityTypes {
  readonly compatibilityConfig: readonly CompatibilityType[];
  /** The properties that the rules apply to. */
  readonly keywords: readonly string[];
}

export const getCompatibilityTypes = (
  types: readonly { readonly name: string; readonly compatibilityType?: CompatibilityType }[],
  level: Omit<CompatibilitySource, 'compatibilityType' | 'type'>,
): CompatibilityTypes | undefined => {
  const compatibilityConfig = types.flatMap(({ name, compatibilityType }) =>
    compatibilityType ? [updateCompatibilityType({ ...level, type: name, compatibilityType })] : [],
  );
  return compatibilityConfig.length > 0 ? { compatibilityConfig, keywords: ['type', 'childType'] } : undefined;
};

/**
 * Moves each name of a type to the keyword that fields use for it. A plugin may have it under "type" though its fields
 * store it as `childType`, or the other way round. If a type has no rule, it only matches itself.
 */
export const updateCompatibilityType = (source: CompatibilitySource): CompatibilityType => {
  const { from, to, ...rest } = source.compatibilityType;
  const rename = (names: TypeNames | readonly TypeNames[]) =>
    isList(names) ? names.map((entry) => renameKeywords(entry, source)) : renameKeywords(names, source);

  const own = from && Object.keys(from).length > 0 ? from : ownNames(source);
  return { ...rest, from: rename(own), ...(to && { to: rename(to) }) };
};

export interface CompatibilitySource {
  readonly compatibilityType: CompatibilityType;
  /** The type that the rules belong to. */
  readonly type: string;
  /** The properties of each type of the target. */
  readonly types: DescriptorsByType;
  /** The application's own types. */
  readonly appTypes: DescriptorsByType;
  readonly parentChildMap: Pick<ParentChildMap, 'childOf'>;
}

const ownNames = ({ type, parentChildMap }: CompatibilitySource): TypeNames => {
  const parent = parentChildMap.childOf[type];
  return parent === undefined ? { type } : { type: parent, childType: type };
};

const renameKeywords = (names: TypeNames, { types, appTypes, parentChildMap }: CompatibilitySource): TypeNames =>
  Object.fromEntries(
    Object.entries(names).map(([keyword, name]) => {
      const stored = types[name]?.find(({ fieldKeyword }) => fieldKeyword === 'type' || fieldKeyword === 'childType');
      const isFamily = Object.hasOwn(appTypes, name) && parentChildMap.childOf[name] === undefined;
      const wanted = isFamily ? 'type' : 'childType';
      return [stored?.fieldKeyword === keyword && wanted !== keyword ? wanted : keyword, name];
    }),
  );
