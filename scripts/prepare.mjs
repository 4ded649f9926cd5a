// Older versions of Node have to get as far as the message, so this is all in words that Node 12 reads.
const [major = 0, minor = 0] = process.versions.node.split('.').map(Number);
const works = (major === 20 && minor >= 19) || (major === 22 && minor >= 12) || major > 22;

if (works) void import('./install.mjs');
else {
  console.error(
    `Tallora needs Node 20.19 or later of 20, or 22.12 or later. This is ${process.versions.node}.`,
  );
  process.exit(1);
}
