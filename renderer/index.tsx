import { mountPage } from './common/mount-page';
import { App } from './frame/app';

mountPage(<App />);
