/*
 * Draws the inputs that a panel declares and sends what is typed or chosen back to the window
 * state. The kind of a field picks its control, and the field's own functions read the view to
 * give values, options and obstacles. A change goes through onChange to changeInputs under the
 * action of the panel, and the new value comes back with the next view, so the inputs hold no copy
 * of their own.
 */
import { useId } from 'react';
import { assertNever } from '../../../common/assertNever.ts';
import { getText } from '../../../config/texts/getText.ts';
import { useWindowDispatch } from '../../frame/hooks.tsx';
import { Check } from '../../look/Check.tsx';
import { MarkdownEditor } from '../pullRequests/MarkdownEditor.tsx';
import { canReview } from '../pullRequests/people.ts';
import { People } from '../pullRequests/People.tsx';
import { findRepositoryAccount } from '../repositoryAccount.ts';
import { SearchMenu } from '../SearchMenu.tsx';
import { findOptions } from '../searchOption.ts';
import type { Panel, PanelField, PanelView } from './panel.ts';
import { changeInputs } from './runPanel.ts';

interface PanelFieldsProps {
  readonly panel: Panel;
  readonly view: PanelView;
}

/** What a person types and chooses before something is done. */
export const PanelFields = ({ panel: { action, fields = [] }, view }: PanelFieldsProps) => {
  const dispatch = useWindowDispatch();
  // The label is also the key, so two fields of one panel must not have the same one.
  return fields.map((field) => (
    <Field
      key={field.label}
      field={field}
      view={view}
      onChange={(changes) => dispatch(changeInputs(action, changes))}
    />
  ));
};

interface FieldProps {
  readonly field: PanelField;
  readonly view: PanelView;
  /**
   * Takes only the inputs that change, under their names, as in `{ [field.name]: text }`.
   */
  readonly onChange: (changes: Partial<PanelView['inputs']>) => void;
}

const Field = ({ field, view, onChange }: FieldProps) => {
  const dispatch = useWindowDispatch();
  // Ties the label to the text input. The other kinds hand their label to the control or show it
  // beside the value.
  const id = useId();
  const label = getText(field.label);
  switch (field.kind) {
    case 'text':
      return (
        <div className="git-field">
          <label htmlFor={id}>{label}</label>
          <input
            id={id}
            className="input"
            dir="auto"
            placeholder={getText(field.placeholder)}
            value={view.inputs[field.name]}
            onChange={({ target }) => onChange({ [field.name]: target.value })}
          />
        </div>
      );
    case 'markdown':
      return (
        <div className="git-field git-long-field">
          <span>{label}</span>
          <MarkdownEditor
            label={label}
            placeholder={getText(field.placeholder)}
            value={view.inputs[field.name]}
            onChange={(text) => onChange({ [field.name]: text })}
          />
        </div>
      );
    case 'choice': {
      // A value that the field works out goes before the stored one. An empty string from getValue
      // counts as a value here, so the stored input isn't used and the placeholder is shown.
      const value = field.getValue?.(view) ?? view.inputs[field.name];
      const choose = async (chosen: string) => {
        // Some choices need work first. The input changes only once that work has ended with a
        // truthy result; otherwise the old choice stays. A field without `prepare` changes at
        // once.
        if (!field.prepare || (await dispatch(field.prepare(chosen)))) onChange({ [field.name]: chosen });
      };
      return (
        <div className="git-field">
          <span>{label}</span>
          <span className="git-choice">
            <SearchMenu
              label={label}
              className="input"
              value={value}
              getOptions={(search) => findOptions(field.getOptions(view, search), search)}
              onChoose={({ value: chosen }) => void choose(chosen)}
            >
              {value ? (
                <span className="name">
                  {field.getOptions(view, '').find((option) => option.value === value)?.label ?? value}
                </span>
              ) : (
                <span className="name secondary">{getText(field.placeholder)}</span>
              )}
            </SearchMenu>
            {field.getEnd?.(view)}
          </span>
        </div>
      );
    }
    case 'fact': {
      // Only shown, never changed from here. An empty or missing value hides the label too.
      const value = field.getValue(view);
      return (
        value && (
          <div className="git-field" title={field.tip && getText(field.tip)}>
            <span>{label}</span>
            <span className="name">{value}</span>
          </div>
        )
      );
    }
    case 'tick': {
      // A tick that names no input of its own is stored as `isMore`. Two such fields in one panel
      // would therefore switch together.
      const { name = 'isMore', isOffered, getValue, findObstacle } = field;
      // The reason why the tick can't be changed. It disables the box and becomes its tooltip,
      // while the value stays visible.
      const obstacle = findObstacle?.(view);
      return (
        (isOffered?.(view) ?? true) && (
          <Check
            label={label}
            value={getValue?.(view) ?? view.inputs[name] ?? false}
            isDisabled={obstacle !== undefined}
            {...(obstacle && { title: obstacle })}
            onChange={(value) => onChange({ [name]: value })}
          />
        )
      );
    }
    case 'people': {
      // The base for both changes below: adding makes a new array with the person at the end, and
      // removing keeps those with another userId. What is stored is thus the whole list, including
      // people that getValue supplied. Assignees can be anyone who is found, while for other names
      // canReview decides with the account of the repository.
      const people = field.getValue(view);
      return (
        field.isOffered(view) && (
          <People
            title={label}
            people={people}
            targetRepoData={field.getRepository(view)}
            isOwnOffered={field.name === 'assignees'}
            isOffered={(person) => field.name === 'assignees' || canReview(findRepositoryAccount(view.state), person)}
            onAdd={(person) => onChange({ [field.name]: [...people, person] })}
            onRemove={({ userId }) => onChange({ [field.name]: people.filter((person) => person.userId !== userId) })}
          />
        )
      );
    }
    default:
      // With a case for each kind, nothing is left for `field` to be here. A new kind without a
      // case is then reported by the type checker.
      return assertNever(field);
  }
};
