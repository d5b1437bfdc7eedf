/*
 * Lets the person choose the folder of custom properties, get template files for it and reload the
 * properties from it. The folder is part of the draft, but both buttons work with the path as it
 * stands on the page, even before it is applied. Each change of the path also starts a check of
 * what the folder contains, which decides whether a notice appears.
 */
import { useEffect, useState } from 'react';
import { useWindowDispatch } from '../../frame/hooks.tsx';
import { Icon } from '../../look/Icon.tsx';
import { Markup } from '../../look/Markup.tsx';
import { Button, partsOf, Path, Row, Section, wordsOf, type PageProps } from '../controls.tsx';
import { findUsualFolder, hasOtherContent, reloadCustomProperties, showTemplateFiles } from '../customProperties.ts';

export const CustomPropertiesPage = ({ draft }: PageProps) => {
  const dispatch = useWindowDispatch();
  const folder = partsOf(partsOf(draft)('paths'))('customPropertiesPath');
  // Holds the path that was found wrong, not a yes or no. The notice compares it with the current
  // path, so it goes away as soon as another one is entered.
  const [wrongFolder, setWrongFolder] = useState<string>();
  useEffect(() => {
    void dispatch(hasOtherContent(folder.value)).then((isWrong) => setWrongFolder(isWrong ? folder.value : undefined));
  }, [dispatch, folder.value]);
  // Undefined until the answer arrives; it only serves as the placeholder of the path.
  const [usualFolder, setUsualFolder] = useState<string>();
  useEffect(() => void dispatch(findUsualFolder).then(setUsualFolder), [dispatch]);

  return (
    <>
      <Section>
        <p>
          <Markup html={wordsOf('MODAL_WINDOW___OPTIONS_CUSTOM_PROPS_HINT')} />
        </p>
        <Path
          label={wordsOf('MODAL_WINDOW___OPTIONS_CUSTOM_PROPS_FILE_PICKER_LABEL')}
          placeholder={usualFolder}
          {...folder}
        />
        <Row
          label={wordsOf('MODAL_WINDOW___OPTIONS_CUSTOM_PROPS_DOWNLOAD_TEMPLATE_FILES_LABEL')}
          input={() => (
            <Button
              text="MODAL_WINDOW___OPTIONS_CUSTOM_PROPS_DOWNLOAD_TEMPLATE_FILES_LINK"
              onPress={() => dispatch(showTemplateFiles(folder.value))}
            />
          )}
        />
        {wrongFolder === folder.value && (
          <div className="notice">
            <Icon name="triangleAlert" className="icon warning" />
            <Markup html={wordsOf('MODAL_WINDOW___OPTIONS_CUSTOM_PROPS_WRONG_CONTENT_HINT')} />
          </div>
        )}
      </Section>
      <Section>
        <p>{wordsOf('MODAL_WINDOW___OPTIONS_CUSTOM_PROPS_RELOAD_APP_HINT')}</p>
        <Button
          text="MODAL_WINDOW___OPTIONS_CUSTOM_PROPS_RELOAD_APP_BUTTON"
          onPress={() => dispatch(reloadCustomProperties(folder.value))}
        />
      </Section>
    </>
  );
};
