/*
 * Renders a form over the documentation part of the draft: checkboxes for what to include, two
 * selects, a limit that depends on one of them, and the logo and time limit. The component holds
 * no state of its own. It narrows the draft to one option at a time with partsOf and spreads the
 * resulting value and onChange into a control, so an edit goes back to the draft and the page
 * renders from it again.
 */
import { Check } from '../../look/Check.tsx';
import { Count, partsOf, Path, Section, Select, wordsOf, type PageProps } from '../controls.tsx';

/**
 * The keys are the values of attributeTreeView, and the markup below compares with ALL and NONE
 * literally, so a key renamed here has to be renamed there too.
 */
const treeViews = {
  ALL: wordsOf('MODAL_WINDOW___FIELD_ATTRIBUTE_TREE_VIEW_ALL'),
  COMPLEX_TYPE: wordsOf('MODAL_WINDOW___FIELD_ATTRIBUTE_TREE_VIEW_COMPLEX_TYPE'),
  NONE: wordsOf('MODAL_WINDOW___FIELD_ATTRIBUTE_TREE_VIEW_NONE'),
};
const properties = {
  ALL: wordsOf('MODAL_WINDOW___FIELD_PROPERTIES_ALL'),
  NOT_EMPTY: wordsOf('MODAL_WINDOW___FIELD_PROPERTIES_NOT_EMPTY'),
  NONE: wordsOf('MODAL_WINDOW___FIELD_PROPERTIES_NONE'),
};

export const DocumentationPage = ({ draft }: PageProps) => {
  const options = partsOf(partsOf(draft)('documentation'));
  // Bound once because it feeds the select and also decides about the limit under it. With ALL the
  // limit edits maxNumberOfAttributeTreeViewAll, with COMPLEX_TYPE it edits
  // maxNumberOfAttributeTreeViewComplexType, so switching between them doesn't overwrite the other
  // number. NONE takes the input away and writes to neither.
  const treeView = options('attributeTreeView');
  return (
    <>
      <Section heading="MODAL_WINDOW___INCLUDE">
        <div className="two-columns">
          <Check label={wordsOf('MODAL_WINDOW___MODEL_ER_DIAGRAM')} {...options('modelERDiagram')} />
          <Check label={wordsOf('MODAL_WINDOW___SEPARATE_ERD_PER_CONTAINER')} {...options('sepContDiag')} />
          <Check label={wordsOf('MODAL_WINDOW___TREE_VIEW_DIAGRAMS')} {...options('entityDiagrams')} />
          <Check label={wordsOf('MODAL_WINDOW___INCLUDE_SYMBOLS')} {...options('includeSymbols')} />
          <Check label={wordsOf('MODAL_WINDOW___INCLUDE_JSON_SCHEMA')} {...options('includeJsonSchema')} />
          <Check label={wordsOf('MODAL_WINDOW___INCLUDE_JSON_DATA')} {...options('includeJsonData')} />
          <Check label={wordsOf('MODAL_WINDOW___INCLUDE_YAML')} {...options('includeYaml')} />
          <Check label={wordsOf('MODAL_WINDOW___INCLUDE_TARGET_SCRIPT')} {...options('includeTargetScript')} />
        </div>
        <Select label={wordsOf('MODAL_WINDOW___FIELD_PROPERTIES')} choices={properties} {...options('properties')} />
        <Select label={wordsOf('MODAL_WINDOW___FIELD_ATTRIBUTE_TREE_VIEW')} choices={treeViews} {...treeView} />
        {treeView.value !== 'NONE' && (
          <Count
            label={wordsOf('MODAL_WINDOW___MAX_NUMBER_OF_ATTRIBUTE_TREE_VIEWS')}
            {...options(
              treeView.value === 'ALL' ? 'maxNumberOfAttributeTreeViewAll' : 'maxNumberOfAttributeTreeViewComplexType',
            )}
          />
        )}
      </Section>
      <Section heading="MODAL_WINDOW___CUSTOMIZATION">
        <Path
          label={wordsOf('MODAL_WINDOW___LOGO')}
          extensions={['png', 'jpg', 'jpeg', 'svg', 'gif']}
          missingText={wordsOf('MODAL_WINDOW___INCORRECT_CUSTOM_DOCUMENTATION_LOGO_PATH')}
          {...options('documentationLogo')}
        />
        <Count label={wordsOf('MODAL_WINDOW___TIME_LIMIT')} {...options('timeLimit')} />
      </Section>
    </>
  );
};
