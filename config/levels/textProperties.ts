import { memoize } from '../../common/memoize.ts';
import type { PropertyDescriptor } from '../descriptors/propertyDescriptor.ts';
import { withNested } from '../descriptors/search.ts';
import type { TargetConfigs } from '../target.ts';
import { getPropertiesOfTab } from './itemProperties.ts';
import { getContainerLevel, getEntityLevel, getFieldLevel, getModelLevel, getViewLevel } from './levelConfigs.ts';

/** The keywords under which a target has the names of rows, such as indexes, and all that people note in words. */
export const getTextKeywords = memoize((target: TargetConfigs) => {
  const all = listAllProperties(target);
  const names = all.flatMap(({ structure = [] }) => findNameProperty(structure)?.fieldKeyword ?? []);
  return {
    // What is called a name is one in each list that has it.
    names: [...new Set(['name', ...names.filter(isName), ...names])],
    notes: new Set(all.filter(isNote).map(({ fieldKeyword }) => fieldKeyword)),
  };
});

/** The property that a row of a list is called by: what is named so, or else the first one, if it is a text. */
export const findNameProperty = (structure: readonly PropertyDescriptor[]): PropertyDescriptor | undefined => {
  const isText = ({ fieldType }: PropertyDescriptor): boolean => fieldType === 'text';
  return structure.find((each) => isText(each) && isName(each.fieldKeyword)) ?? structure.slice(0, 1).find(isText);
};

export const isName = (keyword = ''): boolean => /name$/i.test(keyword);

/** Whether people describe something there in their own words, and not in code. */
export const isNote = ({ template, markdown }: PropertyDescriptor): boolean =>
  template === 'textarea' && markdown !== false;

/** Whether a query, an expression or another text that a machine reads stands there. */
export const isCode = (property: PropertyDescriptor): boolean => property.fieldType === 'details' && !isNote(property);

/** All properties of all levels, also those of lists and blocks. Diagrams and notes on them have no level. */
export const listAllProperties = (target: TargetConfigs): readonly PropertyDescriptor[] => {
  const { structure, tabs = [] } = getFieldLevel(target);
  const levels = [getModelLevel, getContainerLevel, getEntityLevel, getViewLevel].flatMap((getLevel) =>
    getLevel(target),
  );
  return withNested([
    ...levels.flatMap((tab) => tab.structure),
    ...Object.entries(structure).flatMap(([type, own]) => [
      ...own,
      ...tabs.flatMap((tab) => getPropertiesOfTab(tab, type)),
    ]),
  ]);
};
