import { Check, Count, partsOf, Path, Section, Select, textOf, type PageProps } from '../controls.tsx';

const treeViews = {
  ALL: textOf('MODAL_WINDOW___FIELD_ATTRIBUTE_TREE_VIEW_ALL'),
  COMPLEX_TYPE: textOf('MODAL_WINDOW___FIELD_ATTRIBUTE_TREE_VIEW_COMPLEX_TYPE'),
  NONE: textOf('MODAL_WINDOW___FIELD_ATTRIBUTE_TREE_VIEW_NONE'),
};
const properties = {
  ALL: textOf('MODAL_WINDOW___FIELD_PROPERTIES_ALL'),
  NOT_EMPTY: textOf('MODAL_WINDOW___FIELD_PROPERTIES_NOT_EMPTY'),
  NONE: textOf('MODAL_WINDOW___FIELD_PROPERTIES_NONE'),
};

export const DocumentationPage = ({ draft }: PageProps) => {
  const options = partsOf(partsOf(draft)('documentation'));
  const treeView = options('attributeTreeView');
  return (
    <>
      <Section heading="MODAL_WINDOW___INCLUDE">
        <div className="two-columns">
          <Check label={textOf('MODAL_WINDOW___MODEL_ER_DIAGRAM')} {...options('modelERDiagram')} />
          <Check label={textOf('MODAL_WINDOW___SEPARATE_ERD_PER_CONTAINER')} {...options('sepContDiag')} />
          <Check label={textOf('MODAL_WINDOW___TREE_VIEW_DIAGRAMS')} {...options('entityDiagrams')} />
          <Check label={textOf('MODAL_WINDOW___INCLUDE_SYMBOLS')} {...options('includeSymbols')} />
          <Check label={textOf('MODAL_WINDOW___INCLUDE_JSON_SCHEMA')} {...options('includeJsonSchema')} />
          <Check label={textOf('MODAL_WINDOW___INCLUDE_JSON_DATA')} {...options('includeJsonData')} />
          <Check label={textOf('MODAL_WINDOW___INCLUDE_YAML')} {...options('includeYaml')} />
          <Check label={textOf('MODAL_WINDOW___INCLUDE_TARGET_SCRIPT')} {...options('includeTargetScript')} />
        </div>
        <Select label={textOf('MODAL_WINDOW___FIELD_PROPERTIES')} choices={properties} {...options('properties')} />
        <Select label={textOf('MODAL_WINDOW___FIELD_ATTRIBUTE_TREE_VIEW')} choices={treeViews} {...treeView} />
        {treeView.value !== 'NONE' && (
          <Count
            label={textOf('MODAL_WINDOW___MAX_NUMBER_OF_ATTRIBUTE_TREE_VIEWS')}
            {...options(
              treeView.value === 'ALL' ? 'maxNumberOfAttributeTreeViewAll' : 'maxNumberOfAttributeTreeViewComplexType',
            )}
          />
        )}
      </Section>
      <Section heading="MODAL_WINDOW___CUSTOMIZATION">
        <Path
          label={textOf('MODAL_WINDOW___LOGO')}
          extensions={['png', 'jpg', 'jpeg', 'svg', 'gif']}
          {...options('documentationLogo')}
        />
        <Count label={textOf('MODAL_WINDOW___TIME_LIMIT')} {...options('timeLimit')} />
      </Section>
    </>
  );
};
