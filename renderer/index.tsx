import { startPage } from './common/page';
import { App } from './frame/app';

startPage(<App />);
