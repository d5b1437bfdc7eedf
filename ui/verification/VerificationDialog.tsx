/*
 * Shows the dialog in which a person picks the rules for verifying a model, their severities and
 * limits, and the files that the verification uses. The options of the request become a draft in
 * the state of the dialog, and submitting answers with that draft. Rules come from the built-in
 * list and from a file of regular expressions, and are drawn with the options of the draft
 * applied. Rows and group headings hold no choices of their own: they report a partial change
 * upwards, the draft takes it in, and the next render shows it.
 */
import refreshCw from 'lucide-static/icons/refresh-cw.svg?raw';
import { useEffect, useId, useState, type ReactNode } from 'react';
import { getText } from '../../config/texts/getText.ts';
import { builtInRules } from '../../formats/verification/builtInRules.ts';
import type { Rule, RuleGroup, RuleOption, Severity } from '../../formats/verification/rule.ts';
import { getRuleName, inWordsOf } from '../../formats/verification/ruleNames.ts';
import { loadRegExpRulesConfigs } from '../../formats/verification/ruleFiles.ts';
import type { DialogProps } from '../frame/dialogs/dialogViews.tsx';
import { Modal } from '../frame/dialogs/Modal.tsx';
import { ModalButtons } from '../frame/dialogs/ModalButtons.tsx';
import { useWindowDispatch, useWindowState } from '../frame/hooks.tsx';
import { getTarget } from '../store/targets.ts';
import { ToolButton } from '../look/ToolButton.tsx';
import { PathInput } from '../frame/dialogs/files/PathInput.tsx';
import { Check } from '../look/Check.tsx';
import './verification.css';
import { readRulesFile, withOptions, type VerificationOptions } from './verificationOptions.ts';

/**
 * The `satisfies` clause makes a rule group without a heading here a type error, so the lookup by
 * group below always finds a text.
 */
const groupNames = {
  glossary: 'VERIFY_DATA_MODEL__MODAL_GLOSSARY_RULE_GROUP_NAME',
  model: 'VERIFY_DATA_MODEL__MODAL_MODEL_RULE_GROUP_NAME',
  container: 'VERIFY_DATA_MODEL__MODAL_CONTAINER_RULE_GROUP_NAME',
  entity: 'VERIFY_DATA_MODEL__MODAL_ENTITY_RULE_GROUP_NAME',
  view: 'VERIFY_DATA_MODEL__MODAL_VIEW_RULE_GROUP_NAME',
  attribute: 'VERIFY_DATA_MODEL__MODAL_ATTRIBUTE_RULE_GROUP_NAME',
  constraints: 'VERIFY_DATA_MODEL__MODAL_CONSTRAINTS_RULE_GROUP_NAME',
  relationship: 'VERIFY_DATA_MODEL__MODAL_RELATIONSHIP_RULE_GROUP_NAME',
  annotation: 'VERIFY_DATA_MODEL__MODAL_ANNOTATION_RULE_GROUP_NAME',
} as const satisfies Record<RuleGroup, string>;

/**
 * Each entry holds the key of a path in the options, its label, its hint and the file extension
 * that the input accepts. `as const` keeps the keys literal, so that they can index the options.
 */
const files = [
  ['glossaryPath', 'VERIFY_DATA_MODEL__MODAL_GLOSSARY_FILE', 'VERIFY_DATA_MODEL__GLOSSARY_HINT', 'csv'],
  [
    'propRulesPath',
    'VERIFY_DATA_MODEL__MODAL_ATTRIBUTE_PROPERTIES_RULES_PATH',
    'VERIFY_DATA_MODEL__PROPERTY_RULES_HINT',
    'json',
  ],
  [
    'regExpRulesPath',
    'VERIFY_DATA_MODEL__MODAL_REGULAR_EXPRESSIONS_RULES_PATH',
    'VERIFY_DATA_MODEL__EXPRESSION_RULES_HINT',
    'json',
  ],
] as const;

export const VerificationDialog = ({ request, onAnswer }: DialogProps<VerificationOptions, VerificationOptions>) => {
  const target = useWindowState(getTarget);
  const [options, setOptions] = useState(request);
  // The path comes from the draft, so the rules of a newly chosen file appear before anything is
  // submitted.
  const { rules: ofFile, problem, refresh } = useRulesOfFile(options.regExpRulesPath);
  const id = useId();
  // Takes a list so that a group heading changes all its rules in one update. Separate calls
  // within one event would each start from the same `options`, and the last would undo the others.
  // Choices are merged per rule: { checked: false } stored and { severity: 'error' } chosen give {
  // checked: false, severity: 'error' }. Rules outside the list keep what they had.
  const change = (rules: readonly Rule[], chosen: Partial<RuleOption>) => {
    const changed = rules.map(({ ruleKeyword }) => [ruleKeyword, { ...options.rules[ruleKeyword], ...chosen }]);
    setOptions({ ...options, rules: { ...options.rules, ...Object.fromEntries(changed) } });
  };
  const chosen = (rules: readonly Rule[]) => rules.map((rule) => withOptions(rule, options));

  return (
    <Modal
      title={getText('VERIFY_DATA_MODEL__MODAL_TITLE')}
      width={820}
      onCancel={onAnswer}
      onSubmit={() => onAnswer(options)}
      footer={<ModalButtons action={getText('VERIFY_DATA_MODEL__RUN')} onCancel={onAnswer} />}
    >
      <div className="modal-body verification">
        <div className="modal-main scroll">
          <div className="rule severities secondary" aria-hidden>
            <span />
            {severities.map(([severity, , text]) => (
              <span key={severity}>{getText(text)}</span>
            ))}
          </div>
          {[...Map.groupBy(builtInRules, ({ ruleGroup }) => ruleGroup)].map(([group, rules]) => (
            <Group
              key={group}
              name={inWordsOf(target, getText(groupNames[group]))}
              rules={chosen(rules)}
              onChange={change}
            />
          ))}
          <Group
            name={getText('VERIFY_DATA_MODEL__MODAL_REGULAR_EXPRESSION_RULE_GROUP_NAME')}
            rules={chosen(ofFile)}
            onChange={change}
          >
            <ToolButton
              icon={{ drawing: refreshCw }}
              text={getText('VERIFY_DATA_MODEL__MODAL_REFRESH_REG_EXP_TOOLTIP')}
              onPress={refresh}
            />
          </Group>
          {ofFile.length === 0 && (
            <p className="secondary">
              {getText('VERIFY_DATA_MODEL__REGULAR_EXPRESSION_RULE_GROUP_PLACEHOLDER_MESSAGE')}
            </p>
          )}
        </div>
        <div className="modal-side">
          {files.map(([key, label, hint, extension]) => (
            <section key={key}>
              <h3>
                <label htmlFor={id + key}>{getText(label)}</label>
              </h3>
              <PathInput
                id={id + key}
                kind="file"
                extensions={[extension]}
                paths={options[key] ? [options[key]] : []}
                {...(key === 'regExpRulesPath' && problem && { warning: problem })}
                onChange={([path = '']) => setOptions({ ...options, [key]: path })}
              />
              <p className="secondary">{getText(hint)}</p>
            </section>
          ))}
        </div>
      </div>
    </Modal>
  );
};

/**
 * Reads the rules again whenever the path changes or `refresh` is called. The list is empty until
 * the first answer. A failed read empties it again and gives the message as `problem`, which the
 * next successful read removes.
 */
const useRulesOfFile = (path: string) => {
  const dispatch = useWindowDispatch();
  const [read, setRead] = useState<{ readonly rules: readonly Rule[]; readonly problem?: string }>({ rules: [] });
  // Its value is shown nowhere. Being a dependency of the effect, it makes the same path be read
  // once more when it grows, for a file that was edited meanwhile.
  const [refreshes, setRefreshes] = useState(0);
  useEffect(() => {
    // Belongs to one run of the effect. If the path changes from a to b while a is being read, the
    // cleanup clears the flag of a, so its late answer can't replace the rules of b. The same
    // holds for an answer that comes after the dialog has closed.
    let isWanted = true;
    void dispatch(readRulesFile(path, loadRegExpRulesConfigs)).then(
      (rules = []) => isWanted && setRead({ rules }),
      ({ message }: Error) => isWanted && setRead({ rules: [], problem: message }),
    );
    return () => void (isWanted = false);
  }, [dispatch, path, refreshes]);
  return { ...read, refresh: () => setRefreshes(refreshes + 1) };
};

/**
 * Each entry holds a severity, its icon, the text for a single rule and the text for a whole
 * group. The order here is the order of the columns in the header, the group headings and the
 * rows, which keeps them aligned.
 */
const severities = [
  [
    'error',
    'circleX',
    'VERIFY_DATA_MODEL__MODAL_ERROR_TOOLTIP',
    'VERIFY_DATA_MODEL__MODAL_MAKE_ALL_RULE_ERROR_TOOLTIP',
  ],
  [
    'warning',
    'triangleAlert',
    'VERIFY_DATA_MODEL__MODAL_WARNING_TOOLTIP',
    'VERIFY_DATA_MODEL__MODAL_MAKE_ALL_RULE_WARNING_TOOLTIP',
  ],
] as const satisfies readonly (readonly [Severity, ...string[]])[];

interface GroupProps {
  readonly name: string;
  readonly rules: readonly Rule[];
  /**
   * A heading passes all rules of the group, a row just its own.
   */
  readonly onChange: (rules: readonly Rule[], chosen: Partial<RuleOption>) => void;
  /** More tools. */
  readonly children?: ReactNode;
}

/**
 * A severity button in the heading looks pressed when every rule has that severity: with error,
 * error and warning, neither is pressed. `every` is true for an empty list, hence the check of the
 * length. Pressing a button also sets the severity of rules that are switched off.
 */
const Group = ({ name, rules, onChange, children }: GroupProps) => (
  <section role="group" aria-label={name}>
    <h3 className="rule">
      <span className="name">{name}</span>
      {children}
      {severities.map(([severity, icon, , text]) => (
        <ToolButton
          key={severity}
          className={`tool severity-${severity}`}
          icon={icon}
          text={getText(text)}
          isPressed={rules.length > 0 && rules.every((rule) => rule.severity === severity)}
          isDisabled={rules.length === 0}
          onPress={() => onChange(rules, { severity })}
        />
      ))}
    </h3>
    {rules.map((rule, index) => (
      <RuleRow key={index} rule={rule} onChange={(chosen) => onChange([rule], chosen)} />
    ))}
  </section>
);

/**
 * One rule with its switch, its severities and, if it has an `inputValue`, a number field.
 * Switching the rule off disables the other controls but keeps their values. The field is
 * uncontrolled, so a person can empty it while typing: an empty field, 0 or 2.5 is invalid and
 * isn't reported, and the draft keeps the last valid number.
 */
const RuleRow = ({
  rule,
  onChange,
}: {
  readonly rule: Rule;
  readonly onChange: (chosen: Partial<RuleOption>) => void;
}) => {
  const name = getRuleName(useWindowState(getTarget), rule);
  return (
    <div className="rule">
      <Check
        label={<span className="name">{name}</span>}
        title={name}
        value={rule.checked}
        onChange={(checked) => onChange({ checked })}
      />
      {rule.inputValue !== undefined && (
        <input
          className="input"
          type="number"
          min={1}
          required
          aria-label={name}
          defaultValue={rule.inputValue}
          disabled={!rule.checked}
          onChange={({ target }) => target.validity.valid && onChange({ inputValue: target.valueAsNumber })}
        />
      )}
      {severities.map(([severity, icon, text]) => (
        <ToolButton
          key={severity}
          className={`tool severity-${severity}`}
          icon={icon}
          text={getText(text)}
          isPressed={rule.severity === severity}
          isDisabled={!rule.checked}
          onPress={() => onChange({ severity })}
        />
      ))}
    </div>
  );
};
