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

/** Returns the only controller of the projector. Everything that the projector shows goes through it. */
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
  // Without the teacher's window, nobody runs the lesson. The projector would still show the children's names, or a timer
  // that stands still.
  onMainWindowClosed(() => controller.blank());
  displays.onChange(() => {
    controller
      .displaysChanged()
      .catch((error: unknown) => console.error('[projector] the wall did not come back:', error));
  });
  return controller;
}
