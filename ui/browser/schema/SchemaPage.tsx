/*
 * Shows the fields of one object as a table: the shared Tree draws the rows that schemaRows takes
 * from the window state, and getCells adds the columns for type, required and description. When
 * there are no rows, a placeholder takes the table's place, with a button that adds the first
 * field to the same holder.
 */
import { shallowEqual } from 'react-redux';
import { findText, getText } from '../../../config/texts/getText.ts';
import type { Field } from '../../../model/field.ts';
import { typeOf } from '../../../modelling/fieldTypes/fieldTypes.ts';
import { getTypeName } from '../../../modelling/fieldTypes/typeMenu.ts';
import { getOpenTabs } from '../../store/openTabs.ts';
import { Icon } from '../../look/Icon.tsx';
import { useWindowDispatch, useWindowState, useWording } from '../../frame/hooks.tsx';
import { addFieldOrImport } from '../menus/importFields.ts';
import type { RowReader } from '../rows/rowTexts.ts';
import type { TreeRow } from '../rows/treeRow.ts';
import { fieldTypeDecorator } from '../../../modelling/labels/typeText.ts';
import type { TreeSource } from '../shownRows.ts';
import { Tree } from '../Tree.tsx';
import './schema.css';
import { getSchemaHolder, getSchemaRows, getUnfoldedSchemaRows } from './schemaRows.ts';

/**
 * Made once outside the component, so Tree gets the same object at each render.
 */
const source: TreeSource = { id: 'schema:', getRows: getSchemaRows, getUnfoldedRows: getUnfoldedSchemaRows };

/** The fields of one object, with room for what the object browser leaves out. */
export const SchemaPage = () => {
  const wording = useWording();
  const name = useWindowState((state) => getOpenTabs(state).shown?.name ?? state.mainModel.modelName);
  // All hooks stand before the early return, as React needs them to run in the same order at each
  // render.
  const isEmpty = useWindowState((state) => getSchemaRows(state).length === 0);
  if (isEmpty) return <EmptySchema />;

  return (
    <div className="schema">
      <div className="schema-head" aria-hidden>
        <span className="name">{getText(wording, 'PROPERTIES_PANE___NAME')}</span>
        <span className="schema-type">{getText(wording, 'PROPERTIES_PANE___TYPE')}</span>
        <span className="schema-required">{getText(wording, 'PROPERTIES_PANE___REQUIRED')}</span>
        <span className="schema-description">{getText(wording, 'PROPERTIES_PANE___DESCRIPTION')}</span>
      </div>
      <Tree source={source} label={name} getCells={getCells} />
    </div>
  );
};

/**
 * The cells must follow the order of the heads above. The name has a head but no cell here.
 */
const getCells = ({ target, model }: RowReader, { item, selection }: TreeRow) => {
  const field = item as Field;
  // The abbreviation mode is fixed to false here, whatever the reader says, so the type is written
  // out.
  const type = fieldTypeDecorator(
    { target, field, model, path: selection?.path ?? [], enableAbbreviationMode: false },
    getTypeName(target, typeOf(field)),
  );
  // A description that is not a string is shown as empty, and only a required of exactly true gets
  // the check mark.
  const description = typeof field['description'] === 'string' ? field['description'] : '';
  const required = getText(target, 'PROPERTIES_PANE___REQUIRED');
  return (
    <>
      <span className="schema-type" title={type}>
        {type}
      </span>
      <span className="schema-required">
        {field['required'] === true && (
          <span role="img" aria-label={required} title={required}>
            <Icon name="check" />
          </span>
        )}
      </span>
      <span className="schema-description" title={description}>
        {description}
      </span>
    </>
  );
};

const EmptySchema = () => {
  const dispatch = useWindowDispatch();
  const wording = useWording();
  // Without a holder the fallback is a new array at each call; shallowEqual compares the contents,
  // so this doesn't count as a change. An empty path also disables the button, as there is nothing
  // to add a field to.
  const path = useWindowState((state) => getSchemaHolder(state)?.path ?? [], shallowEqual);
  const isOfDefinitions = useWindowState((state) => getSchemaHolder(state)?.item.type === 'definitions');
  return (
    <div className="placeholder">
      <p>{getText(wording, isOfDefinitions ? 'DEFINITIONS___EMPTY' : 'CENTRAL_PANE___EMPTY_SCHEMA')}</p>
      <button
        type="button"
        className="button"
        disabled={path.length === 0}
        onClick={() => dispatch(addFieldOrImport({ path, placing: 'add' }))}
      >
        {findText(wording, 'MAIN_MENU___ADD_ATTRIBUTE')}
      </button>
    </div>
  );
};
