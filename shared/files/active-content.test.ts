import { describe, expect, it } from 'vitest';
import { classify, isPreviewable, openDecision, sizeVerdict } from './active-content';

describe('what a filed document may do', () => {
  it.each([
    ['Report.EXE', 'active'],
    ['report.exe. ', 'active'],
    ['letter.exe.pdf', 'active'],
    ['x.applescript', 'active'],
    ['x.abcdefghijkl', 'risky'],
    ['README', 'risky'],
    ['notes...', 'risky'],
    ['', 'risky'],
    ['page.pdf.html', 'risky'],
    ['page.html.pdf', 'passive'],
    ['archive.tar.gz', 'passive'],
  ])('%s is %s', (name, expected) => {
    expect(classify(name)).toBe(expected);
  });

  it('previews by the last extension', () => {
    expect([isPreviewable('photo.JPEG'), isPreviewable('drawing.svg'), isPreviewable('README')]).toEqual([
      true,
      false,
      false,
    ]);
  });

  it('opens a web page once the teacher has accepted the warning, and a program never', () => {
    expect(openDecision('page.html')).toMatchObject({ allowed: false, warning: expect.any(String) });
    expect(openDecision('page.html', { confirmed: true })).toEqual({ allowed: true, contentClass: 'risky' });
    expect(openDecision('setup.msi', { confirmed: true })).toMatchObject({
      allowed: false,
      refusal: expect.any(String),
    });
  });
});

describe('how large a file may be', () => {
  const MB = 1024 * 1024;
  it.each([
    [25 * MB, true, undefined],
    [25 * MB + 1, true, 'That file is 25 MB. It will'],
    [37.5 * MB, true, 'That file is 38 MB. It will'],
    [200 * MB, true, 'That file is 200 MB. It will'],
    [200 * MB + 1, false, 'That file is 200 MB. The limit is 200 MB'],
  ])('%d bytes', (bytes, allowed, message) => {
    const verdict = sizeVerdict(bytes);
    expect(verdict.allowed).toBe(allowed);
    expect(verdict.message?.slice(0, message?.length)).toBe(message);
  });
});
