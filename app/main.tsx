import { createRoot } from 'react-dom/client';

createRoot(document.getElementById('root')!).render(
  <main>
    <h1>Tallora</h1>
    <p>Die Oberfläche ist noch im Bau. Hier erscheint bald dein Portfolio.</p>
  </main>,
);
