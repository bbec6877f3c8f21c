import { expect, it, vi } from 'vitest';
import { fileDropped } from './dropping';

const child = { kind: 'student' as const, studentIds: ['ana'] };

it('refuses a film before it is read, and a folder that cannot be read', async () => {
  const film = { name: 'film.mov', size: 3 * 1024 ** 3, arrayBuffer: vi.fn() };
  await expect(fileDropped([film as unknown as File], child)).rejects.toThrow(/^That file is 3072 MB\./);
  expect(film.arrayBuffer).not.toHaveBeenCalled();

  const folder = { name: 'Trip', size: 4096, arrayBuffer: () => Promise.reject(new Error('NotFoundError')) };
  await expect(fileDropped([folder, film] as unknown as File[], child)).rejects.toThrow(
    /^“Trip” could not be read\..* That was “Trip”\. The 1 file after it is not\.$/,
  );
});
