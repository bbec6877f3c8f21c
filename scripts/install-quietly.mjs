// Installs these packages of the distribution, if that takes no password. Nobody waits for it.
import { install } from './machine.mjs';

install(process.argv.slice(2), { askPassword: false });
