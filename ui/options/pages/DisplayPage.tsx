/*
 * Edits the display options for diagrams: those for all of them, for ERD and DTD, and for graphs.
 * Nothing is kept here: partsOf splits the draft into parts with a value and an onChange, which
 * the controls take over, so each change goes straight back into the draft. Some options need a
 * conversion on the way, such as the zoom, which is a number in the draft and a text in the list.
 * The graph section also notes which defaults are to reach the graph of the open model.
 */
import { erdConfig } from '../../../config/defaults/diagramConstants.ts';
import { hasGraphDiagram } from '../../../config/features/features.ts';
import { getText, type TextKey } from '../../../config/texts/getText.ts';
import { isSwitchedOn, sketchyZooms, type DisplaySwitch } from '../../../diagrams/layout/displayOptions.ts';
import { isModelOpen } from '../../frame/activity.ts';
import { ColorPalette } from '../../frame/colors/ColorPalette.tsx';
import { readColor } from '../../../model/color.ts';
import { useWindowState } from '../../frame/hooks.tsx';
import { Check } from '../../look/Check.tsx';
import { getTarget } from '../../store/targets.ts';
import {
  Count,
  partsOf,
  readBetween,
  Row,
  Section,
  Select,
  useTargetWords,
  wordsOf,
  type PageProps,
} from '../controls.tsx';

/**
 * The first of each pair is the key under which the switch is kept in diagramDisplay, the second
 * its label. They appear in this order. Options that lie directly in the general group, such as
 * hideErdDetails, don't belong in this list.
 */
const switches: readonly (readonly [DisplaySwitch, TextKey])[] = [
  ['hideFields', 'MODAL_WINDOW___OPTIONS_DISPLAY_HIDE_ALL_ATTRIBUTES'],
  ['isOnlyRequired', 'MODAL_WINDOW___OPTIONS_DISPLAY_HIDE_NON_REQUIRED_ATTRIBUTES'],
  ['isOnlyPrimaryKeys', 'MODAL_WINDOW___OPTIONS_DISPLAY_HIDE_NON_PRIMARY_KEY_ATTRIBUTES'],
  ['hideNonNullableAttributes', 'MODAL_WINDOW___OPTIONS_DISPLAY_HIDE_NON_NULLABLE_ATTRIBUTES'],
  ['hideDataTypes', 'MODAL_WINDOW___OPTIONS_DISPLAY_DATA_TYPES'],
  ['hideDescriptions', 'MODAL_WINDOW___OPTIONS_DISPLAY_ERD_DESCRIPTIONS'],
  ['hideErdRelationshipsNames', 'MODAL_WINDOW___OPTIONS_DISPLAY_ERD_RELATIONSHIPS_NAMES'],
  ['hideForeignMaster', 'MODAL_WINDOW___OPTIONS_DISPLAY_FOREIGN_MASTER'],
  ['hideAnnotations', 'MODAL_WINDOW___OPTIONS_DISPLAY_HIDE_ANNOTATIONS'],
  ['hideRectangles', 'MODAL_WINDOW___OPTIONS_DISPLAY_HIDE_RECTANGLES'],
  ['hideDragHandles', 'MODAL_WINDOW___OPTIONS_DISPLAY_DRAG_DROP_HANDLERS'],
];

/**
 * The keys are the values stored as alignEmptyEntities, so renaming one would leave saved options
 * without a matching choice.
 */
const alignments = {
  none: wordsOf('OPTIONS___AMONG_THE_OTHERS'),
  vertical: wordsOf('MODAL_WINDOW___EMPTY_COLLECTIONS_ALIGN_VERTICAL'),
  horizontal: wordsOf('MODAL_WINDOW___EMPTY_COLLECTIONS_ALIGN_HORIZONTAL'),
};

// Whole numbers would go first among the keys of a record.
const zooms = Object.fromEntries(sketchyZooms.map((zoom) => [zoom.toFixed(2), `${Math.round(zoom * 100)}%`]));

export const DisplayPage = (props: PageProps) => {
  const general = partsOf(partsOf(props.draft)('general'));
  // One object holds all switches of the list. A change therefore has to copy the rest of it, or
  // the other switches would be lost.
  const display = general('diagramDisplay');
  // The list knows zooms by their text with two decimals, so the value must be written the same
  // way to be found: 0.5 is "0.50" there, labelled 50%, and Number turns it back into 0.5 on a
  // choice.
  const zoom = general('sketchyErdZoomLevel');
  // The word for entities depends on the target, and is in small letters because it stands within
  // the label.
  const entities = useTargetWords()('OBJECT___BROWSER_COLLECTION').toLowerCase();
  return (
    <>
      <Section heading="MODAL_WINDOW___OPTIONS_DISPLAY_GENERAL">
        <div className="two-columns">
          <Check label={wordsOf('MODAL_WINDOW___OPTIONS_GENERAL_AUTO_HEIGHT')} {...general('autoHeight')} />
          <Check label={wordsOf('MODAL_WINDOW___OPTIONS_GENERAL_AUTO_WIDTH')} {...general('autoWidth')} />
          <Check
            label={wordsOf('MODAL_WINDOW___OPTIONS_SORT_PRIMARY_KEYS_TO_TOP')}
            {...general('sortPrimaryKeysToTop')}
          />
          <Check label={wordsOf('MODAL_WINDOW___OPTIONS_DISPLAY_DATABASE_VIEWS')} {...general('hideModelViews')} />
        </div>
      </Section>
      <Section heading="MODAL_WINDOW___OPTIONS_DISPLAY_ERD">
        <p>{wordsOf('OPTIONS___USUAL_DISPLAY')}</p>
        <div className="two-columns">
          {switches.map(([option, text]) => (
            <Check
              key={option}
              label={wordsOf(text)}
              value={isSwitchedOn(display.value, option)}
              onChange={(isOn) => display.onChange({ ...display.value, [option]: isOn })}
            />
          ))}
          <Check label={wordsOf('MODAL_WINDOW___OPTIONS_DISPLAY_ERD_DETAILS')} {...general('hideErdDetails')} />
        </div>
        <Select
          label={wordsOf('MODAL_WINDOW___OPTIONS_SKETCHY_ERD_ZOOM_LEVEL')}
          choices={zooms}
          value={zoom.value.toFixed(2)}
          onChange={(text) => zoom.onChange(Number(text))}
        />
        <Select
          label={getText('MODAL_WINDOW___EMPTY_COLLECTIONS_ALIGN', { item: entities })}
          choices={alignments}
          {...general('alignEmptyEntities')}
        />
      </Section>
      <Section heading="MODAL_WINDOW___OPTIONS_DISPLAY_DTD">
        <Check label={wordsOf('MODAL_WINDOW___OPTIONS_DISPLAY_DETAILS')} {...general('details')} />
      </Section>
      <GraphSection {...props} />
    </>
  );
};

const GraphSection = ({ draft }: PageProps) => {
  const general = partsOf(partsOf(draft)('general'));
  // The order matters: the target is only asked for its features once a model is known to be open.
  const isGraphOpen = useWindowState((state) => isModelOpen(state) && hasGraphDiagram(getTarget(state)));
  // Gives the checkbox that goes with one default, or false, which React leaves out, when no graph
  // model is open. What is ticked goes into graphDefaultsForAll, apart from the general options,
  // and starts unticked in each new draft.
  const forAll = (name: 'size' | 'color' | 'thickness') =>
    isGraphOpen && (
      <Check
        label={wordsOf('MODAL_WINDOW___OPTIONS_GRAPH_NODE_SIZE_APPLY_TO_ALL')}
        {...partsOf(partsOf(draft)('graphDefaultsForAll'))(name)}
      />
    );
  const node = { item: wordsOf('OPTIONS___NODE') };
  // May have no value yet. The palette then shows the usual color of a collection, and that color
  // is also what gets stored when the palette reports no choice.
  const color = general('graphDBNodeDefaultColor');
  // Renamed because default is a reserved word and can't be the name of a variable.
  const { colorPickerOptions, default: usual } = erdConfig.collectionBoxColors;

  return (
    <Section heading="MODAL_WINDOW___OPTIONS_DISPLAY_GRAPH_VIEW">
      <Check label={wordsOf('MODAL_WINDOW___OPTIONS_DISPLAY_RELATIONSHIP_NAME')} {...general('showRelationshipName')} />
      <Check label={wordsOf('MODAL_WINDOW___OPTIONS_DISPLAY_NAME_ALONG_LINE')} {...general('nameAlongTheLine')} />
      <Check label={wordsOf('MODAL_WINDOW___OPTIONS_DISPLAY_PROPERTY_BOXES')} {...general('showPropertiesBoxes')} />
      <Count
        label={getText('MODAL_WINDOW___OPTIONS_GRAPH_NODE_DEFAULT_SIZE', node)}
        {...general('graphDBNodeDefaultSize')}
      >
        {forAll('size')}
      </Count>
      <Count
        label={getText('MODAL_WINDOW___OPTIONS_GRAPH_NODE_DEFAULT_LINE_THICKNESS', {
          item: wordsOf('OPTIONS___RELATIONSHIP'),
        })}
        read={readBetween(1, 6)}
        {...general('defaultLineThickness')}
      >
        {forAll('thickness')}
      </Count>
      <Row
        label={getText('MODAL_WINDOW___OPTIONS_GRAPH_NODE_DEFAULT_COLOR', node)}
        input={() => (
          <div className="node-colors">
            <ColorPalette
              colors={colorPickerOptions}
              color={readColor(color.value ?? usual.collection)}
              onChoose={(chosen) => color.onChange(chosen?.hex ?? usual.collection)}
            />
            {forAll('color')}
          </div>
        )}
      />
    </Section>
  );
};
