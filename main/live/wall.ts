import { requirePlatform } from '../state';
import {
  createPresentationWindow,
  focusMainWindow,
  loadProjectorPage,
  onMainWindowClosed,
  tellMainWindow,
} from '../windows';
import { PresentationController } from './projector';

let projector: PresentationController | undefined;

/** The only way to the projector. */
export function presentationController(): PresentationController {
  projector ??= makeController();
  return projector;
}

function makeController(): PresentationController {
  const { displays } = requirePlatform();
  const controller = new PresentationController({
    createWindow: createPresentationWindow,
    loadRoute: loadProjectorPage,
    displays: displays.list,
    focusMainWindow,
    onClosedByHand: () => tellMainWindow('projector:closed', null),
  });
  // Nobody runs the lesson any more: the children's names would stay up, beside a clock that stands still.
  onMainWindowClosed(() => controller.blank());
  displays.onChange(() => {
    controller
      .displaysChanged()
      .catch((error: unknown) => console.error('[projector] the wall did not come back:', error));
  });
  return controller;
}
