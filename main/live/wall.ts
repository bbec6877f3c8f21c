import { requirePlatform } from '../state';
import { createPresentationWindow, focusMainWindow, loadProjectorPage } from '../windows';
import { PresentationController } from './projector';

let projector: PresentationController | undefined;

/** The only way to the projector. */
export function presentationController(): PresentationController {
  projector ??= new PresentationController({
    createWindow: createPresentationWindow,
    loadRoute: loadProjectorPage,
    displays: () => requirePlatform().displays.list(),
    focusMainWindow,
  });
  return projector;
}
