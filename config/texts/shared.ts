import { comparingTexts } from './dialogs/comparing.ts';
import { generalTexts } from './dialogs/general.ts';
import { itemsTexts } from './dialogs/items.ts';
import { modelsTexts } from './dialogs/models.ts';
import { denormalizationTexts } from './dialogs/denormalization.ts';
import { namingTexts } from './dialogs/naming.ts';
import { optionsTexts } from './dialogs/options.ts';
import { pluginsTexts } from './dialogs/plugins.ts';
import { printingTexts } from './dialogs/printing.ts';
import { referencesTexts } from './dialogs/references.ts';
import { verificationTexts } from './dialogs/verification.ts';
import { connectionsTexts } from './exchange/connections.ts';
import { forwardEngineeringTexts } from './exchange/forwardEngineering.ts';
import { importLogsTexts } from './exchange/importLogs.ts';
import { powerDesignerTexts } from './exchange/powerDesigner.ts';
import { readingTexts } from './exchange/reading.ts';
import { reverseEngineeringTexts } from './exchange/reverseEngineering.ts';
import { scriptsTexts } from './exchange/scripts.ts';
import { workbooksTexts } from './exchange/workbooks.ts';
import { gitActionsTexts } from './git/actions.ts';
import { gitConnectionsTexts } from './git/connections.ts';
import { gitHistoryTexts } from './git/history.ts';
import { gitModelSourcesTexts } from './git/modelSources.ts';
import { gitRepositoryTexts } from './git/repository.ts';
import { gitReviewsTexts } from './git/reviews.ts';
import { browserTexts } from './window/browser.ts';
import { diagramsTexts } from './window/diagrams.ts';
import { documentationTexts } from './window/documentation.ts';
import { fileDialogTexts } from './window/fileDialog.ts';
import { lineageTexts } from './window/lineage.ts';
import { mainMenuTexts } from './window/mainMenu.ts';
import { objectBrowserTexts } from './window/objectBrowser.ts';
import { previewTexts } from './window/preview.ts';
import { propertiesTexts } from './window/properties.ts';
import { overviewTexts } from './window/overview.ts';
import { relationshipsTexts } from './window/relationships.ts';
import { startPageTexts } from './window/startPage.ts';
import { supportTexts } from './window/support.ts';
import { toolbarTexts } from './window/toolbar.ts';
import { tooltipsTexts } from './window/tooltips.ts';

/**
 * The texts that all targets share. Texts with a target's own words are in `targets/`. Each text is a single line,
 * however long, so that it is found by a search for words on the screen, and so that its type contains its
 * placeholders.
 */
export const sharedTexts = {
  ...startPageTexts,
  ...overviewTexts,
  ...mainMenuTexts,
  ...toolbarTexts,
  ...objectBrowserTexts,
  ...propertiesTexts,
  ...relationshipsTexts,
  ...tooltipsTexts,
  ...lineageTexts,
  ...diagramsTexts,
  ...documentationTexts,
  ...browserTexts,
  ...fileDialogTexts,
  ...supportTexts,
  ...generalTexts,
  ...modelsTexts,
  ...itemsTexts,
  ...printingTexts,
  ...optionsTexts,
  ...denormalizationTexts,
  ...namingTexts,
  ...pluginsTexts,
  ...referencesTexts,
  ...comparingTexts,
  ...verificationTexts,
  ...connectionsTexts,
  ...reverseEngineeringTexts,
  ...importLogsTexts,
  ...readingTexts,
  ...powerDesignerTexts,
  ...forwardEngineeringTexts,
  ...previewTexts,
  ...scriptsTexts,
  ...workbooksTexts,
  ...gitRepositoryTexts,
  ...gitActionsTexts,
  ...gitHistoryTexts,
  ...gitReviewsTexts,
  ...gitConnectionsTexts,
  ...gitModelSourcesTexts,
} as const;
