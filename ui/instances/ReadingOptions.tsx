/*
 * Shows the settings for reading a server that suit the current target, and checks the two
 * criteria among them. The form is owned by the caller: each control reports just the fields it
 * changes through onChange, and the new values come back as props. Which controls appear depends
 * on the target's features and its database configuration. The criteria are judged by isCriteria
 * both beside their text boxes and in areCriteriaValid, so the message and the overall check
 * agree.
 */
import { useId } from 'react';
import { getDatabaseConfig } from '../../config/connections/reverseEngineering.ts';
import { checkFeature } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { findText, getTargetText, getText, type TextKey } from '../../config/texts/getText.ts';
import type { Choices, Selection } from '../../formats/databases/service.ts';
import { showMessage } from '../connections/connectionFiles.ts';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { Check } from '../look/Check.tsx';
import { Icon } from '../look/Icon.tsx';
import { getTarget } from '../store/targets.ts';
import { isCriteria } from './criteria.ts';

/**
 * The part of a selection that is edited here. The containers and the fields of Choices are left
 * out, as no control below sets them.
 */
export type ReadingForm = Omit<Selection, 'containers' | keyof Choices>;

/**
 * Both texts have to pass. An absent or blank one does, as it counts as an empty object, so a form
 * that was not touched is valid. The check doesn't ask whether the target shows the criteria at
 * all.
 */
export const areCriteriaValid = (target: TargetConfigs, { queryCriteria, sortCriteria }: ReadingForm): boolean =>
  [queryCriteria, sortCriteria].every((text) => isCriteria(target, text));

interface ReadingOptionsProps {
  readonly form: ReadingForm;
  /**
   * Gets only what changed, so the owner has to merge it into the form rather than replace the
   * form with it.
   */
  readonly onChange: (changes: Partial<ReadingForm>) => void;
}

/** The options that the target has a use for. */
export const ReadingOptions = ({ form, onChange }: ReadingOptionsProps) => {
  const target = useWindowState(getTarget);
  const dispatch = useWindowDispatch();
  // Targets linked to MONGODB have these options whatever their feature flags say. The option for
  // indexes in sorting is checked without this shortcut, so it needs its flag there too.
  const has = (feature: Parameters<typeof checkFeature>[1]) =>
    target.target.link === 'MONGODB' || checkFeature(target, feature);
  // A field that isn't set yet shows as unchecked, and is written as a real boolean from the first
  // click on.
  const option = (key: 'includeEmptyCollection' | 'includeSystemCollection' | 'indexColumnsInSort', text: TextKey) => (
    <Check label={findText(target, text)} value={Boolean(form[key])} onChange={(isOn) => onChange({ [key]: isOn })} />
  );
  // Turning the option on takes effect at once; the warning merely informs and its outcome isn't
  // awaited. Turning it off shows no message.
  const inferRelationships = (isOn: boolean) => {
    onChange({ inferRelationships: isOn });
    const message = getTargetText(target, 'MODAL_WINDOW___INFER_RELATIONSHIP_WARNING');
    if (isOn)
      void dispatch(showMessage({ type: 'warning', title: getTargetText(target, 'MODAL_WINDOW___WARNING'), message }));
  };

  // The options from the database configuration share the one object targetOptions, so a change
  // copies the others along; without that, ticking a second option would clear the first. Only an
  // exact true counts as checked.
  return (
    <>
      <h3>{getTargetText(target, 'DATABASE_SESSION___OPTIONS')}</h3>
      {option('includeEmptyCollection', 'MODAL_WINDOW___INCLUDE_EMPTY_COLLECTION')}
      {has('enableFetchSystemEntitiesCheckbox') &&
        option('includeSystemCollection', 'MODAL_WINDOW___INCLUDE_SYSTEM_COLLECTION')}
      {has('supportInferRelationships') && (
        <Check
          label={getTargetText(target, 'MODAL_WINDOW___INFER_RELATIONSHIP')}
          value={Boolean(form.inferRelationships)}
          onChange={inferRelationships}
        />
      )}
      {checkFeature(target, 'enableUsingIndexInSort') && (
        <div title={getTargetText(target, 'DATABASE_CONNECTIONS___INDEX_IN_SORT_TOOLTIP')}>
          {option('indexColumnsInSort', 'DATABASE_CONNECTIONS___INDEX_IN_SORT')}
        </div>
      )}
      {getDatabaseConfig(target).options?.map(({ inputKeyword = '', inputLabel, inputTooltip }) => (
        <div key={inputKeyword} title={inputTooltip}>
          <Check
            label={inputLabel}
            value={form.targetOptions?.[inputKeyword] === true}
            onChange={(isOn) => onChange({ targetOptions: { ...form.targetOptions, [inputKeyword]: isOn } })}
          />
        </div>
      ))}
      {has('enableREQueryAndSortCriteria') && (
        <>
          <Criteria
            label={getTargetText(target, 'MODAL_WINDOW___QUERY_CRITERIA')}
            text={form.queryCriteria}
            onChange={(queryCriteria) => onChange({ queryCriteria })}
          />
          <Criteria
            label={getTargetText(target, 'MODAL_WINDOW___SORT_CRITERIA')}
            text={form.sortCriteria}
            onChange={(sortCriteria) => onChange({ sortCriteria })}
          />
        </>
      )}
    </>
  );
};

interface CriteriaProps {
  readonly label: string;
  readonly text: string | undefined;
  readonly onChange: (text: string) => void;
}

/**
 * A text box for one of the criteria, with a message below it while the text can't be used.
 */
const Criteria = ({ label, text, onChange }: CriteriaProps) => {
  const id = useId();
  // Judged anew on each render and never blocking: what is typed reaches the form even while it is
  // invalid. Half-typed input such as {"a": 1 shows the message until the brace is closed.
  const isInvalid = !isCriteria(useWindowState(getTarget), text);
  return (
    <div className="instance-criteria">
      <label htmlFor={id} className="secondary">
        {label}
      </label>
      <textarea
        id={id}
        className="input"
        spellCheck={false}
        aria-invalid={isInvalid}
        value={text}
        onChange={({ target }) => onChange(target.value)}
      />
      {isInvalid && (
        <p className="message">
          <Icon name="circleX" />
          {getText('DATABASE_SESSION___NO_JSON')}
        </p>
      )}
    </div>
  );
};
