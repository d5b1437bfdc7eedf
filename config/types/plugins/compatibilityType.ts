import { isList } from '../../../model/lists.ts';
import type { DescriptorsByType, ParentChildMap } from '../../descriptors/fieldLevelConfig.ts';

/** Which types a field may have had (`from`) that gets one of others (`to`). */
export interface CompatibilityType {
  readonly from?: TypeNames | readonly TypeNames[];
  readonly to?: TypeNames | readonly TypeNames[];
  readonly [key: string]: unknown;
}

/** By keyword, "type" or "childType": the name of a type. */
export type TypeNames = Readonly<Record<string, string>>;

/** The changes of a field's type that the target has a way for. Without any rule, every change is fine. */
export interface CompatibilityTypes {
  readonly compatibilityConfig: readonly CompatibilityType[];
  /** The properties whose change the rules are about. */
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
 * A plugin may name a type under "type" though its fields store it as `childType`, or the other way round. This puts
 * each name under the keyword that fields store it by. A type that says nothing stands for itself.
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
  /** The type whose compatibility this is. */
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
